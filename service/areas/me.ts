/*
 * Serves what people do with their own account: profile and picture, signed-in devices, password,
 * email and phone, and deletion. Profile changes pass through a function that cuts and filters the
 * form, and go back out in the one shape that the phone pages read. Deletion has two handlers on
 * the same path. The later one checks, removes the person and leaves a receipt; the earlier one
 * stands before the active check and answers a repeated request from that receipt.
 */
import { type Context, Hono } from 'hono';
import {
  active,
  bodyOf,
  formOf,
  type Json,
  notFound,
  now,
  refuse,
  textOf,
  type Visit,
} from '../base/http.ts';
import { fingerprint } from '../base/passwords.ts';
import {
  closeSession,
  endSession,
  forgetDevice,
  hasJustSignedIn,
  isOpen,
  tokenOf,
} from '../base/sessions.ts';
import { isLastAdministrator, removePerson } from '../leaving.ts';
import {
  maskPhone,
  requireCaptcha,
  requireEmail,
  requireOwnPassword,
  requirePhone,
} from '../people/accounts.ts';
import { sendCode } from '../people/codeMessages.ts';
import { bindEmail, bindPhone, changePassword } from '../people/logins.ts';
import { keepPicture, pictureOf, storePicture } from '../people/pictures.ts';
import type { Platform } from '../platform.ts';
import type { Person, Session } from '../records.ts';

const CONFIRMATION = 'DELETE';

/** The pages "me" of the phone layout: profile, devices, bindings, and leaving for good. */
export function me(platform: Platform) {
  const { people, receipts, sessions } = platform;
  const sayGoodbye = (c: Context<Visit>) => {
    endSession(c, platform);
    forgetDevice(c);
    return c.json({ success: true, identity_revoked: true });
  };

  // The order of registration matters here: the first handler must run before active, because
  // after a deletion there is no person left for the request. Everybody else is passed on with
  // next and ends at the handler further down.
  return new Hono<Visit>()
    .post('/deletion', async (c, next) => {
      // Whose answer got lost asks again, and is nobody by then. An ended session alone proves nothing.
      if (c.var.person || !receipts.get(deletionBy(tokenOf(c)))) return next();
      // Nothing is deleted a second time. The repeat gets the same reply as the first request, so
      // the page can finish as if no answer had been lost.
      return sayGoodbye(c);
    })
    .use(active)
    .get('/', (c) => c.json(profileOf(c.var.person)))
    .put('/', async (c) => {
      const form = await bodyOf(c);
      // Read again after the body has arrived, so the change is built on the current record. If
      // the person was removed meanwhile, the request ends here.
      const person = people.get(c.var.person.id) ?? notFound(c);
      return c.json(profileOf(people.change(person.id, profileChange(platform, person, form))));
    })
    .post('/avatar', async (c) => {
      const file = (await formOf(c)).get('file');
      // A missing field gives null and a plain text field gives a string, and both fail the first
      // test. The type is the one that the upload declares.
      if (!(file instanceof File) || !file.type.startsWith('image/')) {
        return refuse(c, 400, '请选择一张图片。', 'Please choose an image.');
      }
      const { id } = c.var.person;
      const avatar = storePicture(platform, id, file.type, await file.bytes());
      return c.json({ user: profileOf(people.change(id, { avatar })) });
    })

    .get('/devices', (c) => {
      const current = c.var.session?.id;
      // Sessions that are no longer open are left out, and the one used last comes first.
      const list = sessions
        .all({ owner: c.var.person.id })
        .filter(isOpen)
        .toSorted((one, other) => other.last_active_at - one.last_active_at);
      return c.json(list.map((session) => deviceOf(session, current)));
    })
    .delete('/devices/:id', (c) => {
      const session = sessions.get(c.req.param('id'));
      // Somebody else's session and an unknown id both give false, so the reply does not tell
      // which of them it was.
      const revoked = session?.owner === c.var.person.id && closeSession(platform, session.id);
      return c.json({ revoked });
    })

    .put('/password', async (c) => {
      // The old password is passed on as password, where changePassword expects it. Other fields
      // of the form go along unchanged.
      const { old_password: password, new_password, ...form } = await bodyOf(c);
      return c.json(await changePassword(c, platform, { ...form, password }, new_password));
    })

    .post('/email/send-code', async (c) => {
      const { email } = await bodyOf(c);
      return sendCode(c, platform, requireEmail(c, email), 'bind');
    })
    .post('/email/bind', async (c) => {
      // The result is renamed for the phone pages: session_ticket becomes token, and
      // merged_account becomes account_merged.
      const { session_ticket, result }: Json = await bindEmail(c, platform, await bodyOf(c));
      return c.json({ token: session_ticket, account_merged: (result as Json).merged_account });
    })

    .post('/phone/send-code', async (c) => {
      const form = await bodyOf(c);
      const phone = requirePhone(c, form.phone);
      requireCaptcha(c, platform, form);
      // A code to the number already on the account is marked "current", one to a different number
      // "bind". Number and captcha are checked first, so a bad form sends no message.
      return sendCode(c, platform, phone, phone === c.var.person.phone ? 'current' : 'bind');
    })
    .post('/phone/email-code/send', (c) => {
      // The address comes from the account and not from the request, so this code can't be
      // directed elsewhere.
      const { email } = c.var.person;
      if (!email) refuse(c, 400, '账号还没有邮箱。', 'This account has no email yet.');
      return sendCode(c, platform, email, 'current');
    })
    .post('/phone/bind', async (c) => {
      const form = await bodyOf(c);
      return c.json(await bindPhone(c, platform, form.phone, form));
    })

    .get('/deletion', (c) => {
      const isLast = isLastAdministrator(platform, c.var.person);
      // The first reason wins: the last administrator with an old session is told "last_admin",
      // since signing in again would not help. This only informs the page; the deletion itself
      // repeats the checks.
      const blocked_reason = isLast ? 'last_admin' : isProven(c) ? null : 'old_session';
      return c.json({
        allowed: !blocked_reason,
        requires_password: !!c.var.person.password,
        confirmation: CONFIRMATION,
        blocked_reason,
      });
    })
    .post('/deletion', async (c) => {
      const { person } = c.var;
      const { confirmation, password } = await bodyOf(c);
      if (confirmation !== CONFIRMATION) {
        refuse(c, 400, `请输入 ${CONFIRMATION} 确认。`, `Type ${CONFIRMATION} to confirm.`);
      }
      if (!isProven(c)) {
        refuse(
          c,
          403,
          '请先退出，用验证码重新登录，再删除账号。',
          'Sign out and in again with a code, then delete your account.',
        );
      }
      await requireOwnPassword(c, platform, password);
      // Comparing a password takes a while, and the other administrator may be leaving, too.
      if (isLastAdministrator(platform, person)) {
        refuse(
          c,
          409,
          '你是最后一位管理员。先把另一个人设为管理员，再删除账号。',
          'You are the last administrator. Make somebody else one before you delete your account.',
        );
      }
      // Made from the token that this request carries, so a repeat with the same token leads to
      // the same receipt.
      const id = deletionBy(tokenOf(c));
      platform.store.together(() => {
        removePerson(platform, person);
        receipts.put({ id, owner: '', answer: '', made: null, created_at: now() });
      });
      return sayGoodbye(c);
    });
}

/** Whoever has no password to show has just signed in: a session that was left open deletes nobody. */
const isProven = ({ var: { person, session } }: Context<Visit>) =>
  !!person.password || hasJustSignedIn(session);

/** The receipt of a deletion names nobody. */
const deletionBy = (token: string) => fingerprint(`deletion ${token}`);

/**
 * Fields are listed one by one, so others of the record, such as the password, stay behind. The
 * username falls back in steps: the chosen one, then the part of the email before the @, then the
 * first eight characters of the id, which is what an account with only a phone gets.
 */
const profileOf = (person: Person) => ({
  id: person.id,
  name: person.name,
  // One name everywhere: a change of it on the desk or by an administrator is one here, too.
  nickname: person.name,
  username: textOf(person.info.username) || person.email.split('@')[0] || person.id.slice(0, 8),
  email: person.email,
  identity_kind: person.email ? 'email' : 'phone',
  phone_bound: !!person.phone,
  phone_masked: maskPhone(person.phone),
  bio: person.bio,
  gender: person.gender || 'secret',
  region: textOf(person.info.region),
  profile_image_url: pictureOf(person),
  info: person.info,
});

/** Phones take shorter texts than the desk. What was written there stays as long as it is. */
const cut = (text: string, most: number, known: string) =>
  text.slice(0, Math.max(most, known.length));

/**
 * Fields that are missing or no strings change nothing. A blank nickname is ignored, too, while an
 * empty bio does clear the old one. With a stored name of 12 characters a new one is cut at 30;
 * with a stored name of 40 it may have 40. The info is copied first, so the record in hand stays
 * unchanged until it is saved.
 */
function profileChange(platform: Platform, person: Person, form: Json) {
  const change: Partial<Person> = {};
  const info = { ...person.info };
  const name = cut(textOf(form.nickname).trim(), 30, person.name);
  if (name) change.name = name;
  if (typeof form.region === 'string') info.region = form.region.slice(0, 80);
  if (typeof form.bio === 'string') change.bio = cut(form.bio, 60, person.bio);
  if (typeof form.gender === 'string') change.gender = form.gender.slice(0, 30);
  if (typeof form.profile_image_url === 'string') {
    change.avatar = keepPicture(platform, person.id, form.profile_image_url);
  }
  return { ...change, info };
}

const deviceOf = ({ id, agent, last_active_at }: Session, current?: string) => ({
  id,
  name: deviceName(agent),
  current: id === current,
  last_active_at,
});

/** "Chrome · Windows", as far as the browser tells. */
function deviceName(agent: string) {
  const find = (names: [RegExp, string][]) => names.find(([sign]) => sign.test(agent))?.[1];
  // The first match wins, so the order matters: Edge also calls itself Chrome and Safari, and
  // Chrome also calls itself Safari.
  const browser = find([
    [/Edg\//, 'Edge'],
    [/Firefox\//, 'Firefox'],
    [/Chrome\//, 'Chrome'],
    [/Safari\//, 'Safari'],
  ]);
  // The same rule holds here: iPhones mention Mac OS and Android mentions Linux, so the narrower
  // names are tried first.
  const system = find([
    [/iPhone|iPad/, 'iOS'],
    [/Android/, 'Android'],
    [/Mac OS/, 'macOS'],
    [/Windows/, 'Windows'],
    [/Linux/, 'Linux'],
  ]);
  // With one part known the name has no dot, and with neither it is "API".
  return [browser, system].filter(Boolean).join(' · ') || 'API';
}
