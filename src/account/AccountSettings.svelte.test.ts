import { beforeEach, expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-svelte';
import AccountSecurity from '#account/AccountSecurity.svelte';
import AccountSettings from '#account/AccountSettings.svelte';
import { generateInitialsImage } from '#account/initialsImage.ts';
import { updateUserPassword, updateUserProfile } from '#api/identity.ts';
import { getMobileMeDevices } from '#api/people.ts';
import { getSessionUser, type AppConfig, type SessionUser } from '#api/session.ts';
import { config, user } from '#app/stores.ts';
import { switchLocale } from '#locales/i18n.ts';

vi.mock('$app/navigation', () => ({
  goto: vi.fn(async () => {}),
  beforeNavigate() {},
  afterNavigate() {},
}));
vi.mock('#api/identity.ts', { spy: true });
vi.mock('#api/people.ts', { spy: true });
vi.mock('#api/session.ts', { spy: true });

const anna = {
  id: 'anna',
  role: 'user',
  access: {},
  name: 'Anna Li',
  bio: 'Likes maps',
  gender: 'agender',
  date_of_birth: '2012-03-04',
} as unknown as SessionUser;

beforeEach(async () => {
  vi.clearAllMocks();
  vi.mocked(getMobileMeDevices).mockResolvedValue([]);
  vi.mocked(updateUserProfile).mockResolvedValue({});
  user.set(anna);
  await switchLocale('en-US');
});

test('a profile that could not be read is not saved over; once it was, nothing but the change is', async () => {
  // The service gives pictures an address of its own.
  const drawn = await (await fetch(generateInitialsImage(anna.name))).blob();
  const profile_image_url = URL.createObjectURL(drawn);
  vi.mocked(getSessionUser)
    .mockRejectedValueOnce('The disk is busy')
    .mockResolvedValue({ ...anna, profile_image_url });
  const screen = await render(AccountSettings);
  const save = screen.getByRole('button', { name: 'Save' });
  await expect.element(screen.getByRole('alert')).toHaveTextContent('The disk is busy Retry');
  await expect.element(save).toBeDisabled();

  await screen.getByRole('button', { name: 'Retry' }).click();
  const name = screen.getByRole('textbox', { name: 'Name' });
  await expect.element(name).toHaveValue('Anna Li');
  await name.fill('Anna Wu');
  await save.click();
  await expect
    .poll(() => vi.mocked(updateUserProfile).mock.calls[0]?.[1])
    .toEqual({
      name: 'Anna Wu',
      bio: 'Likes maps',
      gender: 'agender',
      date_of_birth: '2012-03-04',
      // Initials follow the name.
      profile_image_url: generateInitialsImage('Anna Wu'),
    });
});

test('another picture stays when the name changes, and an empty name is not saved', async () => {
  vi.mocked(getSessionUser).mockResolvedValue({ ...anna, profile_image_url: '/mine.webp' });
  const screen = await render(AccountSettings);
  const name = screen.getByRole('textbox', { name: 'Name' });
  await expect.element(name).toHaveValue('Anna Li');
  await name.fill('  ');
  await screen.getByRole('button', { name: 'Save' }).click();
  await name.fill('Anna Wu');
  await screen.getByRole('button', { name: 'Save' }).click();
  await expect
    .poll(() => vi.mocked(updateUserProfile).mock.calls.map(([, sent]) => sent))
    .toMatchObject([{ name: 'Anna Wu', profile_image_url: '/mine.webp' }]);
});

test('what another device has changed meanwhile stays, and is shown', async () => {
  const elsewhere = { ...anna, bio: 'Draws maps', gender: null };
  vi.mocked(getSessionUser).mockResolvedValueOnce(anna).mockResolvedValue(elsewhere);
  const screen = await render(AccountSettings);
  await screen.getByLabelText('Birth Date').fill('2012-03-05');
  await screen.getByRole('button', { name: 'Save' }).click();
  await expect.element(screen.getByLabelText('Bio')).toHaveValue('Draws maps');
  expect(vi.mocked(updateUserProfile).mock.calls[0][1]).toMatchObject({
    bio: 'Draws maps',
    gender: null,
    date_of_birth: '2012-03-05',
  });
});

test('who has no password yet sets one without being asked for it', async () => {
  vi.mocked(getSessionUser).mockResolvedValue({ ...anna, has_password: true });
  vi.mocked(updateUserPassword).mockResolvedValue(true);
  config.set({ authentication: { password_signin: true } } as unknown as AppConfig);
  user.set({ ...anna, has_password: false });
  const screen = await render(AccountSecurity);
  await screen.getByRole('button', { name: 'Set Password' }).click();
  await expect.element(screen.getByLabelText('Current password')).not.toBeInTheDocument();
  await screen.getByLabelText('New password', { exact: true }).fill('Tarnis2026');
  await screen.getByLabelText('Confirm new password').fill('Tarnis2026');
  await screen.getByRole('button', { name: 'Save' }).click();
  await expect.element(screen.getByRole('button', { name: 'Change Password' })).toBeVisible();
  expect(updateUserPassword).toHaveBeenCalledWith(expect.anything(), '', 'Tarnis2026');
});
