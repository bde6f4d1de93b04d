import { type Context, Hono } from 'hono';
import { captchaImage, captchaText } from '../base/captcha.ts';
import { active, bodyOf, type Json, refuse, speaksChinese, type Visit } from '../base/http.ts';
import { endOtherSessions, startSession } from '../base/sessions.ts';
import { inherit } from '../leaving.ts';
import {
  cleanPhone,
  enrol,
  isRightCode,
  maskPhone,
  newPerson,
  openAccount,
  personByEmail,
  personByPhone,
  requireCaptcha,
  requireCode,
  requireEmail,
  requireFreeLogin,
  requireOpenSignUp,
  requirePassword,
  requirePhone,
  sessionAnswer,
  welcome,
} from '../people/accounts.ts';
import { sendCode } from '../people/codeMessages.ts';
import type { Platform } from '../platform.ts';
import type { Person } from '../records.ts';
import { resetPassword } from './identity.ts';

const PURPOSES = ['login', 'register', 'reset', 'bind'];

/** Signing in by phone, and changing what one signs in with. */
export function phoneAuth(platform: Platform) {
  const { codes, people, settings } = platform;

  return new Hono<Visit>()
    .get('/captcha', (c) => {
      const text = captchaText();
      return c.json({ token: codes.challenge(text), image: captchaImage(text) });
    })

    .post('/send', async (c) => {
      const form = await bodyOf(c);
      const phone = requirePhone(c, form.phone);
      const purpose = PURPOSES.find((known) => known === form.purpose) ?? 'login';
      // Sending the same code once more needs no second picture.
      if (!codes.isOpen(phone, purpose)) requireCaptcha(c, platform, form);
      if (purpose !== 'bind') requirePhoneSignIn(c, platform);
      if (purpose === 'register') requireOpenSignUp(c, platform);
      if (purpose === 'register' || purpose === 'bind') requireFreeLogin(c, platform, { phone });
      const isReader = purpose !== 'reset' || !!personByPhone(platform, phone);
      return sendCode(c, platform, phone, purpose, isReader);
    })

    .post('/session', async (c) => {
      const { phone, code } = await bodyOf(c);
      requirePhoneSignIn(c, platform);
      const number = requirePhone(c, phone);
      requireCode(c, platform, number, 'login', code);
      const known = personByPhone(platform, number);
      if (known) return welcome(c, platform, known);

      const { ENABLE_SIGNUP, DEFAULT_USER_ROLE } = settings.read('policy');
      if (!ENABLE_SIGNUP)
        refuse(
          c,
          403,
          '这个手机号还没有账号，现在也不开放注册。请联系学校。',
          'This phone number has no account, and sign-up is closed. Contact your school.',
        );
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
    .post('/send-current-code', (c) => {
      const { phone } = c.var.person;
      if (!phone) refuse(c, 400, '账号还没有手机号。', 'This account has no phone number yet.');
      return sendCode(c, platform, phone, 'current');
    })
    .post('/bind-phone', async (c) => {
      const form = await bodyOf(c);
      return c.json(bindPhone(c, platform, form.new_phone, form));
    })
    .post('/bind-email/send', async (c) => {
      const { email } = await bodyOf(c);
      return sendCode(c, platform, requireEmail(c, email), 'bind');
    })
    .post('/bind-email', async (c) => {
      const { email, code } = await bodyOf(c);
      return c.json(bindEmail(c, platform, email, code));
    })
    .post('/change-email', async (c) => {
      const { new_email, new_email_code } = await bodyOf(c);
      const email = requireEmail(c, new_email);
      requireCode(c, platform, email, 'bind', new_email_code);
      requireFreeLogin(c, platform, { email });
      people.change(c.var.person.id, { email });
      return c.json({ email });
    });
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

export const phoneBindingOf = ({ phone }: Person) => ({
  bound: !!phone,
  phone: phone ? maskPhone(phone) : null,
  direct_code_supported: true,
});

/** Binds a number that is proven by its code; a number bound before must be given up knowingly. */
export function bindPhone(c: Context<Visit>, platform: Platform, given: unknown, form: Json) {
  const { codes, people } = platform;
  const { person } = c.var;
  const phone = requirePhone(c, given);
  const typedOld = cleanPhone(form.current_phone) === person.phone;
  const proofs = [
    { target: person.phone, purpose: 'current', code: form.current_code },
    { target: typedOld ? person.phone : '', purpose: 'bind', code: form.current_code },
    { target: person.email, purpose: 'phone', code: form.email_code },
  ].filter(({ target, code }) => target && code);
  const proof = proofs.find(({ target, purpose, code }) =>
    isRightCode(c, platform, target, purpose, code),
  );
  if (person.phone && !proof) {
    refuse(
      c,
      400,
      '请先输入发到当前手机号或邮箱的验证码。',
      'First enter the code sent to your current phone number or email.',
    );
  }
  requireCode(c, platform, phone, 'bind', form.code);
  requireFreeLogin(c, platform, { phone });
  if (proof) codes.spend(proof.target, proof.purpose);
  return phoneBindingOf(people.change(person.id, { phone }));
}

/**
 * Binds an e-mail address that is proven by its code. When it has an account already, the phone
 * number and everything the person wrote move there, and the session goes on as that account.
 */
export function bindEmail(c: Context<Visit>, platform: Platform, given: unknown, code: unknown) {
  const { people } = platform;
  const { person, session, token } = c.var;
  const email = requireEmail(c, given);
  requireCode(c, platform, email, 'bind', code);

  const other = personByEmail(platform, email);
  if (!other || other.id === person.id) {
    const ticket = {
      session_ticket: token,
      scheme: 'Bearer',
      valid_until: session?.expires_at,
    };
    const changed = people.change(person.id, { email });
    return sessionAnswer(platform, changed, ticket, { merged_account: false, email });
  }
  if (other.phone || person.email || !other.login_enabled) {
    refuse(
      c,
      409,
      '这个邮箱属于另一个账号，请换一个。',
      'This email belongs to another account. Use a different one.',
    );
  }
  const merged = platform.store.together(() => {
    people.delete(person.id);
    return inherit(platform, person, other);
  });
  const ticket = startSession(c, platform, merged);
  if (session) platform.realtime.handOver(session.id, ticket.session_ticket);
  endOtherSessions(platform, person.id);
  return sessionAnswer(platform, merged, ticket, {
    merged_account: true,
    email,
    phone_masked: maskPhone(merged.phone),
  });
}
