/*
 * Renders the access page in a browser, walks through signing in, registering and resetting a
 * password, and then reads the spied service calls and the faked goto to see what was sent and
 * where the person ended up. The shared setup gives the service default answers and empties stores
 * and storage. A test changes answers or config before it opens the page, since the form is built
 * from them; the redirect tests set the user afterwards, to see the page react.
 */
import { get } from 'svelte/store';
import { beforeEach, expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-svelte';
import { userEvent } from 'vitest/browser';
import { goto } from '$app/navigation';
import AccessPage from '#account/AccessPage.svelte';
import { Failure } from '#api/failure.ts';
import {
  getPhoneAuthCaptcha,
  phoneSignIn,
  registerWithEmailCode,
  resetPasswordWithPhoneCode,
  sendEmailVerificationCode,
  sendPhoneAuthCode,
  updateUserTimezone,
  userSignIn,
} from '#api/identity.ts';
import { getBootstrapConfig, type SessionUser } from '#api/session.ts';
import { config, user } from '#app/stores.ts';
import { switchLocale } from '#locales/i18n.ts';

vi.mock('$app/navigation', () => ({ goto: vi.fn(async () => {}) }));
// Spying keeps the real functions and records their calls, so one that gets no answer below would
// really run.
vi.mock('#api/identity.ts', { spy: true });
vi.mock('#api/session.ts', { spy: true });

const student = { id: 'u1', role: 'user', token: 'ticket' } as SessionUser;
/**
 * With email_code on, registering by e-mail goes through the code step instead of finishing in
 * one.
 */
const allWays = { authentication: { phone_signin: true, email_code: true } };

beforeEach(async () => {
  // Forgets the recorded calls, so that calls[0] and the call counts below belong to the running
  // test.
  vi.clearAllMocks();
  localStorage.clear();
  vi.mocked(getPhoneAuthCaptcha).mockResolvedValue({ token: 'picture', image: '' });
  vi.mocked(sendPhoneAuthCode).mockResolvedValue({});
  vi.mocked(sendEmailVerificationCode).mockResolvedValue({});
  vi.mocked(updateUserTimezone).mockResolvedValue();
  vi.mocked(getBootstrapConfig).mockResolvedValue(allWays);
  // Somebody still signed in from the test before would be sent on at once, without seeing a form.
  user.set(undefined);
  config.set(allWays);
  await switchLocale('en-US');
});

async function open(query = '') {
  // The query has to be in the address before the page renders; replaceState puts it there without
  // loading anything.
  history.replaceState(null, '', `?${query}`);
  const screen = await render(AccessPage);
  // Without exact, Password would match Confirm Password as well.
  const fill = (placeholder: string, text: string) =>
    screen.getByPlaceholder(placeholder, { exact: true }).fill(text);
  return {
    screen,
    fill,
    press: (name: string) => screen.getByRole('button', { name, exact: true }).click(),
    /** All digits at once, as a phone fills them in: a half corrected code would be sent, too. */
    enterCode: (code: string) =>
      screen
        .getByRole('group', { name: /Verification Code/i })
        .getByRole('textbox')
        .first()
        .fill(code),
  };
}

test('a code is sent, a wrong one can be corrected, and the person arrives where they were going', async () => {
  vi.mocked(phoneSignIn).mockRejectedValueOnce('Wrong code').mockResolvedValueOnce(student);
  const { screen, fill, press, enterCode } = await open('redirect=%2Fexam%3Fx%3D1');
  // The dial code, the space and the hyphens are dropped: the service gets 13800138000.
  await fill('Enter Your Phone Number', '+86 138-0013-8000');
  await fill('Enter CAPTCHA code', '7K3F');
  await press('Send sign-in code');
  expect(sendPhoneAuthCode).toHaveBeenCalledWith('13800138000', 'login', {
    token: 'picture',
    code: '7K3F',
  });

  // No button is pressed: the sixth digit submits the code. A corrected code may wait 700 ms for
  // the typing to pause, hence the polling for goto below.
  await enterCode('111111');
  await expect.element(screen.getByText('Wrong code').first()).toBeVisible();
  await enterCode('222222');
  await expect.poll(() => vi.mocked(goto).mock.calls[0]?.[0]).toBe('/exam?x=1');
  // Two calls in all: the refused code was not sent a second time by itself.
  expect(vi.mocked(phoneSignIn).mock.calls.map((call) => call[1])).toEqual(['111111', '222222']);
  expect(get(user)).toBe(student);
  expect(localStorage.getItem('tarnis.session.v1')).toBe('ticket');
  expect(getBootstrapConfig).toHaveBeenCalledWith('ticket');
});

test('whoever asks for another code too late gets the picture that it takes', async () => {
  // No cooldown, so Resend can be pressed at once. The second answer must be a Failure with status
  // 400, since that is what takes the form from the code step back to the first one.
  vi.mocked(sendPhoneAuthCode)
    .mockResolvedValueOnce({ cooldown_seconds: 0 })
    .mockRejectedValueOnce(new Failure('Wrong picture code', 400));
  const { screen, fill, press } = await open();
  await fill('Enter Your Phone Number', '13800138000');
  await fill('Enter CAPTCHA code', '7K3F');
  await press('Send sign-in code');
  await press('Resend');
  // Going back clears the error, so the message is set after it; in the other order nothing would
  // be shown here.
  await expect.element(screen.getByRole('alert')).toHaveTextContent('Wrong picture code');
  await expect.element(screen.getByPlaceholder('Enter CAPTCHA code')).toHaveValue('');
  await expect
    .element(screen.getByPlaceholder('Enter Your Phone Number'))
    .toHaveValue('13800138000');
});

test('registering waits for the last missing letter, then goes on by itself', async () => {
  vi.mocked(registerWithEmailCode).mockResolvedValueOnce(student);
  const { screen, fill, press, enterCode } = await open('form=signup');
  // Changing the method restarts the form and empties the captcha, so the tab is chosen before
  // anything is typed.
  await screen.getByRole('tab', { name: 'Email' }).click();
  await fill('Enter your email address', 'lin@school.cn');
  await fill('Enter CAPTCHA code', '7K3F');
  await press('Send registration code');
  // The code is complete from here on, yet it is held back until the name and both passwords are
  // valid, too.
  await enterCode('123456');
  await fill('Your name', 'Lin Yu');
  await fill('Password', 'abcd1234');
  await fill('Confirm Password', 'abcd123');
  expect(registerWithEmailCode).not.toHaveBeenCalled();
  // The focus is still in Confirm Password, so this key turns abcd123 into abcd1234 and makes the
  // form ready.
  await userEvent.keyboard('4');
  await expect.poll(() => vi.mocked(goto).mock.calls[0]?.[0]).toBe('/');
  // Comparing the whole list also shows that the form was sent once. The last argument is the
  // picture drawn from the initials.
  expect(vi.mocked(registerWithEmailCode).mock.calls).toEqual([
    ['Lin Yu', 'lin@school.cn', 'abcd1234', '123456', expect.stringContaining('data:image/png')],
  ]);
});

test('after a reset the person signs in afresh', async () => {
  // Even null counts as success, because the form wraps an answer in an object before it checks
  // for one.
  vi.mocked(resetPasswordWithPhoneCode).mockResolvedValueOnce(null);
  const { screen, fill, press, enterCode } = await open('form=forgot');
  await fill('Enter Your Phone Number', '13800138000');
  await fill('Enter CAPTCHA code', '7K3F');
  await press('Send reset code');
  await fill('New Password', 'abcd1234');
  await fill('Confirm Password', 'abcd1234');
  await enterCode('123456');
  // Signing in by phone takes no password, so the emptied field is found under the other tab.
  await screen.getByRole('tab', { name: 'Email' }).click();
  await expect.element(screen.getByPlaceholder('Enter Your Password')).toHaveValue('');
  expect(goto).not.toHaveBeenCalled();
});

test('a refused password asks for a new picture and says why', async () => {
  // Without phone sign-in the e-mail form shows right away, although the form's method still
  // starts as phone.
  config.set({ authentication: { phone_signin: false } });
  vi.mocked(userSignIn).mockRejectedValueOnce('ACCOUNT_DISABLED');
  const { screen, fill, press } = await open();
  await fill('Enter your email address', 'lin@school.cn');
  await fill('Enter Your Password', 'abcd1234');
  await fill('Enter CAPTCHA code', '7K3F');
  await press('Sign in');
  await expect
    .element(screen.getByText('This account has been disabled. Contact your school.').first())
    .toBeVisible();
  await expect.element(screen.getByPlaceholder('Enter CAPTCHA code')).toHaveValue('');
  // One picture when the page opens and one after the refusal.
  expect(getPhoneAuthCaptcha).toHaveBeenCalledTimes(2);
});

// Target, role and query. The access page itself, also when written as /./access, and an address
// on another site are not followed; the role decides then: /control for admin, / for user.
test.each([
  ['/control', 'admin', ''],
  ['/', 'user', 'redirect=%2Faccess'],
  ['/projects', 'user', 'redirect=%2Fprojects'],
  ['/', 'user', 'redirect=https%3A%2F%2Fevil.example'],
  ['/control', 'admin', 'redirect=%2F.%2Faccess'],
])('whoever is signed in goes on once to %s as %s with "%s"', async (target, role, query) => {
  await open(query);
  user.set({ ...student, role } as SessionUser);
  // Polling would stop at the first goto; the wait leaves time for a second one, which would
  // lengthen the list below.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(vi.mocked(goto).mock.calls.map(([path]) => path)).toEqual([target]);
});
