/*
 * Routes for signing in, enrolling and resetting a password with a phone number and a code sent to
 * it, and for changing the phone or email of a signed-in person. A client first fetches a picture
 * challenge, then asks /send for a code under one purpose, and hands that code to the route which
 * checks it under the same purpose. The routes before `active` serve people who are not signed in;
 * those after it work on c.var.person. Guards are called as plain statements, so each must end the
 * request itself when it refuses.
 */
import { type Context, Hono } from 'hono';
import { captchaImage, captchaText } from '../base/captcha.ts';
import { active, bodyOf, refuse, speaksChinese, type Visit } from '../base/http.ts';
import {
  contactOf,
  enrol,
  newPerson,
  openAccount,
  personByPhone,
  requireCaptcha,
  requireCode,
  requireEmail,
  requireFreeLogin,
  requireOpenSignUp,
  requirePassword,
  requirePhone,
  welcome,
} from '../people/accounts.ts';
import { sendCode } from '../people/codeMessages.ts';
import {
  bindEmail,
  bindPhone,
  changeEmail,
  phoneBindingOf,
  resetPassword,
} from '../people/logins.ts';
import type { Platform } from '../platform.ts';

const PURPOSES = ['login', 'register', 'reset', 'bind'];

/** Signing in by phone, and changing what one signs in with. */
export function phoneAuth(platform: Platform) {
  const { codes, settings } = platform;

  return new Hono<Visit>()
    .get('/captcha', (c) => {
      const text = captchaText();
      // Token and picture must come from the same text, since the token is what the typed answer
      // is later checked against.
      return c.json({ token: codes.challenge(text), image: captchaImage(text) });
    })

    .post('/send', async (c) => {
      const form = await bodyOf(c);
      const phone = requirePhone(c, form.phone);
      // A missing or unknown purpose counts as 'login' and is not refused.
      const purpose = PURPOSES.find((known) => known === form.purpose) ?? 'login';
      // Sending the same code once more needs no second picture.
      if (!codes.isOpen(phone, purpose)) requireCaptcha(c, platform, form);
      // Binding is exempt, so a phone can still be bound while signing in by phone is turned off.
      if (purpose !== 'bind') requirePhoneSignIn(c, platform);
      if (purpose === 'register') requireOpenSignUp(c, platform);
      if (purpose === 'register' || purpose === 'bind') requireFreeLogin(c, platform, { phone });
      // False just for a reset on a number without an account. That case still goes through
      // sendCode and is not refused here.
      const isReader = purpose !== 'reset' || !!personByPhone(platform, phone);
      return sendCode(c, platform, phone, purpose, isReader);
    })

    .post('/session', async (c) => {
      const { phone, code } = await bodyOf(c);
      requirePhoneSignIn(c, platform);
      const number = requirePhone(c, phone);
      requireCode(c, platform, number, 'login', code);
      const known = personByPhone(platform, number);
      // People who have an account are let in before the sign-up policy is read, so closing
      // sign-up does not lock them out.
      if (known) return welcome(c, platform, known, { created_account: false }, true);

      const { ENABLE_SIGNUP, DEFAULT_USER_ROLE } = settings.read('policy');
      if (!ENABLE_SIGNUP)
        refuse(
          c,
          403,
          '这个手机号还没有账号，现在也不开放注册。请联系学校。',
          'This phone number has no account, and sign-up is closed. Contact your school.',
        );
      // A number ending in 5678 gives 'Student 5678', or '同学5678' for a Chinese reader.
      const name = `${speaksChinese(c) ? '同学' : 'Student '}${number.slice(-4)}`;
      const newcomer = newPerson({ phone: number, name, role: DEFAULT_USER_ROLE });
      const person = openAccount(c, platform, newcomer);
      return welcome(c, platform, person, { created_account: true });
    })

    .post('/enrollment', async (c) => {
      const form = await bodyOf(c);
      const phone = requirePhone(c, form.phone);
      requirePassword(c, form.password);
      requirePhoneSignIn(c, platform);
      requireOpenSignUp(c, platform);
      // The code comes last, so a weak password or closed sign-up is refused before the code is
      // looked at.
      requireCode(c, platform, phone, 'register', form.code);
      const person = await enrol(c, platform, form, { phone });
      return welcome(c, platform, person, { created_account: true });
    })

    .post('/reset-password', async (c) => {
      const { phone, code, new_password } = await bodyOf(c);
      const number = requirePhone(c, phone);
      requirePassword(c, new_password);
      requireCode(c, platform, number, 'reset', code);
      return c.json(
        await resetPassword(c, platform, personByPhone(platform, number), new_password),
      );
    })

    .use(active)
    .get('/phone', (c) => c.json(phoneBindingOf(c.var.person)))
    .post('/send-current-code', (c) => sendCode(c, platform, contactOf(c.var.person), 'current'))
    .post('/bind-phone', async (c) => {
      const form = await bodyOf(c);
      return c.json(await bindPhone(c, platform, form.new_phone, form));
    })
    .post('/bind-email/send', async (c) => {
      const { email } = await bodyOf(c);
      // Emails share the purpose 'bind' with phones; the address itself keeps their codes apart.
      return sendCode(c, platform, requireEmail(c, email), 'bind');
    })
    .post('/bind-email', async (c) => c.json(await bindEmail(c, platform, await bodyOf(c))))
    .post('/change-email', async (c) => c.json(await changeEmail(c, platform, await bodyOf(c))));
}

function requirePhoneSignIn(c: Context, { settings }: Platform) {
  if (settings.read('policy').ENABLE_SMS_AUTH) return;
  refuse(
    c,
    403,
    '现在不能用手机号登录，请用邮箱登录。',
    'Signing in by phone is turned off. Use your email.',
  );
}
