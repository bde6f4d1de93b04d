import { type Context, Hono } from 'hono';
import { bodyOf, refuse, signedIn, textOf, type Visit } from '../base/http.ts';
import { hashPassword, isAcceptablePassword, isPassword } from '../base/passwords.ts';
import { endSession, startSession } from '../base/sessions.ts';
import type { Platform } from '../platform.ts';
import { personByEmail, sessionAnswer } from './accounts.ts';

/** Signing in by e-mail, and one's own login. */
export function identity(platform: Platform) {
  return new Hono<Visit>()
    .get('/me', signedIn, (c) => {
      const { person, session } = c.var;
      return c.json(sessionAnswer(person, { scheme: 'Bearer', valid_until: session?.expires_at }));
    })

    .post('/session', async (c) => {
      const { email, password, captcha_token, captcha_code } = await bodyOf(c);
      if (!platform.codes.solves(captcha_token, captcha_code)) {
        refuse(c, 400, '图形验证码不正确，请重新输入。', 'The CAPTCHA code is wrong. Try again.');
      }
      const person = personByEmail(platform, textOf(email));
      if (!(await isPassword(textOf(password), person?.password ?? null)) || !person) {
        return refuse(c, 400, '邮箱或密码不正确。', 'The email or password is incorrect.');
      }
      if (!person.login_enabled) refuse(c, 403, 'ACCOUNT_DISABLED', 'ACCOUNT_DISABLED');
      return c.json(sessionAnswer(person, startSession(c, platform, person)));
    })

    .delete('/session', (c) => {
      endSession(c, platform);
      return c.json({ signed_out: true });
    })

    .post('/password', signedIn, async (c) => {
      const { password, new_password } = await bodyOf(c);
      await changePassword(c, platform, textOf(password), new_password);
      return c.json(true);
    })

    .post('/timezone', signedIn, async (c) => {
      const { timezone } = await bodyOf(c);
      platform.people.change(c.var.person.id, { timezone: textOf(timezone) });
      return c.json(true);
    });
}

export async function changePassword(
  c: Context<Visit>,
  platform: Platform,
  current: string,
  wanted: unknown,
) {
  const { id, password } = c.var.person;
  if (password && !(await isPassword(current, password))) {
    refuse(c, 400, '当前密码不正确。', 'The current password is incorrect.');
  }
  requirePassword(c, wanted);
  platform.people.change(id, { password: await hashPassword(wanted), must_change_password: false });
}

export function requirePassword(c: Context, password: unknown): asserts password is string {
  if (isAcceptablePassword(password)) return;
  refuse(
    c,
    400,
    '密码需为 8–20 位，并包含字母和数字。',
    'Password must be 8-20 characters and include letters and numbers.',
  );
}
