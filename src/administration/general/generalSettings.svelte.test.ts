/*
 * Renders the general settings with replaced services and follows the two records, policy and
 * mail, through loading, saving and failing. Each has its own load and its own save, so trouble
 * with one must not stop the other from being stored. The save handler is called only when nothing
 * that was sent has failed.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-svelte';
import AdminGeneralSettings from '#administration/general/AdminGeneralSettings.svelte';
import {
  getIdentityPolicy,
  getSmtpPolicy,
  updateIdentityPolicy,
  updateSmtpPolicy,
} from '#api/identity.ts';
import { getBackendRelease } from '#api/session.ts';
import { toast } from '#components/common/toast.ts';
import { switchLocale } from '#locales/i18n.ts';

vi.mock('#api/identity.ts', { spy: true });
vi.mock('#api/session.ts', { spy: true });
vi.mock('#components/common/toast.ts', { spy: true });

/**
 * Holds a field that the form doesn't know, to prove that saving carries it along.
 */
const policy = {
  ENABLE_SIGNUP: true,
  ENABLE_API_KEYS: true,
  API_KEYS_ALLOWED_ENDPOINTS: '/a',
  x: 1,
};
const mail = { ENABLE_SMTP: true, host: 'mail.school', username: 'me', password: '••••••••1' };

beforeEach(async () => {
  // Calls are forgotten and the answers set anew before each test, because some tests replace them
  // for good.
  vi.clearAllMocks();
  vi.mocked(getIdentityPolicy).mockResolvedValue(policy);
  vi.mocked(updateIdentityPolicy).mockImplementation(async (_, sent) => sent);
  vi.mocked(getSmtpPolicy).mockResolvedValue(mail);
  // Any truthy answer counts as stored; a falsy one would make storeChanges throw. The policy's
  // update above returns the record itself instead.
  vi.mocked(updateSmtpPolicy).mockResolvedValue(true);
  vi.mocked(getBackendRelease).mockResolvedValue({ version: '3.1' });
  await switchLocale('en-US');
});

test('both records go back whole, hidden and unknown fields too', async () => {
  const saveHandler = vi.fn();
  const screen = await render(AdminGeneralSettings, { saveHandler });
  await expect.element(screen.getByText('v3.1')).toBeVisible();
  await screen.getByRole('switch', { name: 'Enable API Keys' }).click();
  // The field leaves the page with its switch, yet its value "/a" must still be in the record that
  // is sent.
  await expect.element(screen.getByText('API Key Endpoint Restrictions')).not.toBeInTheDocument();
  await screen.getByRole('switch', { name: 'SMTP' }).click();
  await screen.getByRole('button', { name: 'Save' }).click();

  await expect.poll(() => saveHandler.mock.calls.length).toBe(1);
  expect(vi.mocked(updateIdentityPolicy).mock.lastCall?.[1]).toEqual({
    ...policy,
    ENABLE_API_KEYS: false,
  });
  const { ENABLE_SMTP: _, ...server } = mail;
  // The form's record differs from what is read: the switch has a lower-case name, a missing port
  // becomes "587" and a missing sender an empty string.
  const rest = { enable_smtp: false, port: '587', sent_from: '' };
  expect(vi.mocked(updateSmtpPolicy).mock.lastCall?.[1]).toEqual({ ...server, ...rest });
  expect(toast.success).toHaveBeenCalledExactlyOnceWith('SMTP settings updated');
});

test('mail settings that did not arrive are never sent, until they have', async () => {
  // Fails once only, so the retry below gets the mail settings from the common setup.
  vi.mocked(getSmtpPolicy).mockRejectedValueOnce('Offline');
  const saveHandler = vi.fn();
  const screen = await render(AdminGeneralSettings, { saveHandler });
  const retry = screen.getByRole('button', { name: 'Retry' });
  await expect.element(retry).toBeVisible();
  await screen.getByRole('button', { name: 'Save' }).click();
  await expect.poll(() => saveHandler.mock.calls.length).toBe(1);
  // The save as a whole succeeded, since a record that never arrived is left out and doesn't count
  // as a failure.
  expect(updateSmtpPolicy).not.toHaveBeenCalled();

  await retry.click();
  await expect.element(screen.getByLabelText('SMTP Host')).toHaveValue('mail.school');
  await screen.getByRole('button', { name: 'Save' }).click();
  await expect.poll(() => vi.mocked(updateSmtpPolicy).mock.calls.length).toBe(1);
});

test('a policy that is refused says why, and the mail settings are stored all the same', async () => {
  vi.mocked(updateIdentityPolicy).mockRejectedValue('Write it like 30m.');
  const saveHandler = vi.fn();
  const screen = await render(AdminGeneralSettings, { saveHandler });
  await screen.getByRole('button', { name: 'Save' }).click();
  // The reason from the service is shown beneath the general message, word for word.
  await expect
    .poll(() => vi.mocked(toast.error).mock.lastCall)
    .toEqual(['Failed to update settings', { description: 'Write it like 30m.' }]);
  expect(toast.success).toHaveBeenCalledWith('SMTP settings updated');
  // One refused record is enough to hold the handler back, although the other was stored.
  expect(saveHandler).not.toHaveBeenCalled();
});

test('a policy that did not arrive leaves nothing to save', async () => {
  // The policy is the form's main part: without it there is no save button, whereas lost mail
  // settings leave the button in place.
  vi.mocked(getIdentityPolicy).mockRejectedValueOnce('Offline');
  const screen = await render(AdminGeneralSettings);
  await expect.element(screen.getByRole('alert')).toBeVisible();
  await expect.element(screen.getByRole('button', { name: 'Save' })).not.toBeInTheDocument();
  await screen.getByRole('button', { name: 'Retry' }).click();
  await expect.element(screen.getByRole('button', { name: 'Save' })).toBeVisible();
});
