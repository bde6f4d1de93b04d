/*
 * Renders the profile form, the device list and the password settings, each against spied service
 * calls. The user store holds one copy of the account and getSessionUser answers with another, and
 * most tests let the two differ, or let the answer change between two reads. What counts is what
 * is then sent to the service and what the page shows afterwards.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-svelte';
import AccountSecurity from '#account/AccountSecurity.svelte';
import AccountSettings from '#account/AccountSettings.svelte';
import LoginDevices from '#account/LoginDevices.svelte';
import { generateInitialsImage } from '#account/initialsImage.ts';
import {
  getPhoneBinding,
  sendCurrentPhoneCode,
  updateUserPassword,
  updateUserProfile,
} from '#api/identity.ts';
import { deleteMobileMeDevice, getMobileMeDevices } from '#api/people.ts';
import { getSessionUser, type AppConfig, type SessionUser } from '#api/session.ts';
import { config, user } from '#app/stores.ts';
import { makePhoto } from '#components/common/fixtures/photo.ts';
import { switchLocale } from '#locales/i18n.ts';

vi.mock('$app/navigation', () => ({
  goto: vi.fn(async () => {}),
  // The hooks do nothing, so components can register with them although no navigation ever takes
  // place here.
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
  // This forgets calls, not lasting answers: one given with mockResolvedValue stays for later
  // tests, so those that read the profile set their own.
  vi.clearAllMocks();
  vi.mocked(getMobileMeDevices).mockResolvedValue([]);
  vi.mocked(updateUserProfile).mockResolvedValue({});
  user.set(anna);
  await switchLocale('en-US');
});

test('a profile that could not be read is not saved over; once it was, nothing but the change is', async () => {
  // The service gives pictures an address of its own.
  const drawn = await (await fetch(generateInitialsImage(anna.name))).blob();
  // The picture holds the initials of Anna Li under an address that does not show it, so only its
  // content can tell that it was drawn and not chosen.
  const profile_image_url = URL.createObjectURL(drawn);
  // The first read fails and later ones succeed, which is what Retry relies on.
  vi.mocked(getSessionUser)
    .mockRejectedValueOnce('The disk is busy')
    .mockResolvedValue({ ...anna, profile_image_url });
  const screen = await render(AccountSettings);
  const save = screen.getByRole('button', { name: 'Save' });
  // Retry belongs to the expected text because the button stands inside the alert.
  await expect.element(screen.getByRole('alert')).toHaveTextContent('The disk is busy Retry');
  // The store already holds the person, but that copy is not enough to save from.
  await expect.element(save).toBeDisabled();

  await screen.getByRole('button', { name: 'Retry' }).click();
  const name = screen.getByRole('textbox', { name: 'Name' });
  // Typing starts once the profile has arrived in the form.
  await expect.element(name).toHaveValue('Anna Li');
  await name.fill('Anna Wu');
  await save.click();
  // The whole object is compared, so sending id, role or access along would fail.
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
  // The form reads it before it saves: a busy test server would take half a minute to say that it has none.
  const profile_image_url = URL.createObjectURL(await makePhoto('mine.jpg'));
  vi.mocked(getSessionUser).mockResolvedValue({ ...anna, profile_image_url });
  const screen = await render(AccountSettings);
  const name = screen.getByRole('textbox', { name: 'Name' });
  await expect.element(name).toHaveValue('Anna Li');
  // Blanks alone count as an empty name.
  await name.fill('  ');
  await screen.getByRole('button', { name: 'Save' }).click();
  await name.fill('Anna Wu');
  await screen.getByRole('button', { name: 'Save' }).click();
  // The list must have exactly one entry: the save with the blank name sent nothing. The photo
  // keeps its address, since it is not a picture of initials.
  await expect
    .poll(() => vi.mocked(updateUserProfile).mock.calls.map(([, sent]) => sent))
    .toMatchObject([{ name: 'Anna Wu', profile_image_url }]);
});

test('what another device has changed meanwhile stays, and is shown', async () => {
  const elsewhere = { ...anna, bio: 'Draws maps', gender: null };
  // The first read fills the form; the next ones already hold what the other device saved.
  vi.mocked(getSessionUser).mockResolvedValueOnce(anna).mockResolvedValue(elsewhere);
  const screen = await render(AccountSettings);
  await screen.getByLabelText('Birth Date').fill('2012-03-05');
  await screen.getByRole('button', { name: 'Save' }).click();
  await expect.element(screen.getByLabelText('Bio')).toHaveValue('Draws maps');
  // Only the birth date was edited here, so it comes from the form, while bio and gender come from
  // the later read. The null has to win over agender, not be taken for a missing value.
  expect(vi.mocked(updateUserProfile).mock.calls[0][1]).toMatchObject({
    bio: 'Draws maps',
    gender: null,
    date_of_birth: '2012-03-05',
  });
});

test('a slow double-click signs one device out, not the next one, too', async () => {
  const devices = ['Phone', 'Tablet'].map((name) => ({ id: name, name, current: false }));
  // After the removal the list is down to Tablet, whose button is now the first one.
  vi.mocked(getMobileMeDevices).mockResolvedValueOnce(devices).mockResolvedValue(devices.slice(1));
  vi.mocked(deleteMobileMeDevice).mockResolvedValue({ revoked: true });
  const screen = await render(LoginDevices);
  await screen.getByRole('button', { name: 'Remove' }).first().click();
  await expect.element(screen.getByText('Phone')).not.toBeInTheDocument();
  // A detail of 2 marks the second click of a double-click. It is dispatched by hand on the button
  // that is left, as if the list had moved up under the pointer.
  const second = new MouseEvent('click', { detail: 2, bubbles: true });
  screen.getByRole('button', { name: 'Remove' }).element().dispatchEvent(second);
  expect(deleteMobileMeDevice).toHaveBeenCalledOnce();
});

test('who has no password yet, or forgot it, shows by a code that it is them', async () => {
  // The service reports a password while the store below says there is none, so the button first
  // reads Set Password and, after the first save, Change Password.
  vi.mocked(getSessionUser).mockResolvedValue({ ...anna, has_password: true });
  vi.mocked(getPhoneBinding).mockResolvedValue({ bound: true, phone: '138****8000' });
  vi.mocked(sendCurrentPhoneCode).mockResolvedValue({});
  vi.mocked(updateUserPassword).mockResolvedValue({});
  config.set({ authentication: { password_signin: true } } as unknown as AppConfig);
  user.set({ ...anna, has_password: false });
  const screen = await render(AccountSecurity);
  await screen.getByRole('button', { name: 'Set Password' }).click();
  await expect.element(screen.getByLabelText('Current password')).not.toBeInTheDocument();
  // Both rounds take these same steps. The first cell receives all six digits at once, and exact
  // keeps New password from matching Confirm new password.
  const change = async () => {
    await expect.element(screen.getByText('The code goes to 138****8000.')).toBeVisible();
    await screen.getByRole('button', { name: 'Send Code' }).click();
    await screen.getByLabelText("Code that confirms it's you 1").fill('123456');
    await screen.getByLabelText('New password', { exact: true }).fill('Tarnis2026');
    await screen.getByLabelText('Confirm new password').fill('Tarnis2026');
    await screen.getByRole('button', { name: 'Save' }).click();
  };
  await change();
  const again = screen.getByRole('button', { name: 'Change Password' });
  await again.click();
  // Typed and then given up for a code: it must not be sent along.
  await screen.getByLabelText('Current password').fill('Forgotten1');
  await screen.getByRole('button', { name: 'Forgot your password? Use a code' }).click();
  await change();
  await expect.poll(() => vi.mocked(updateUserPassword).mock.calls.length).toBe(2);
  // The first argument is skipped. Both calls must carry an empty current password, the new one
  // and the code, so Forgotten1 is gone.
  for (const [, ...sent] of vi.mocked(updateUserPassword).mock.calls)
    expect(sent).toEqual(['', 'Tarnis2026', '123456']);
});
