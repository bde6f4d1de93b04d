import { randomUUID } from 'node:crypto';
import type { Context } from 'hono';
import { CODE } from '../base/guesses.ts';
import {
  type Json,
  now,
  refuse,
  requireShort,
  speaksChinese,
  textOf,
  type Visit,
} from '../base/http.ts';
import { hashPassword, isAcceptablePassword, isPassword } from '../base/passwords.ts';
import { markOf, startSession } from '../base/sessions.ts';
import type { Platform } from '../platform.ts';
import type { Person } from '../records.ts';
import { accessOf } from './access.ts';
import { keepPicture, pictureOf } from './pictures.ts';

/** Accounts without an e-mail address get one that no mail reaches. */
const SYNTHETIC_DOMAIN = '@phone.tarnis.local';
/** No mail server takes a longer one. */
const LONGEST_ADDRESS = 254;

export const emailOf = ({ id, email }: Person) => email || `${id}${SYNTHETIC_DOMAIN}`;

/** What a record shows of somebody: nobody may be behind its id any more. */
export const nameOf = ({ people }: Platform, id: string, isChinese: boolean) =>
  people.get(id)?.name ?? deletedUser(isChinese);
export const deletedUser = (isChinese: boolean) => (isChinese ? '已删除用户' : 'Deleted user');

/** Enough of an address or number to tell people of one name apart. */
export const maskedContact = ({ email, phone }: Pick<Person, 'email' | 'phone'>) =>
  email.replace(/^(.)[^@]*/, '$1***') || maskPhone(phone);

export const maskPhone = (phone: string) => phone && `${phone.slice(0, 3)}****${phone.slice(-4)}`;

/** A person as session answers describe one. */
export const accountOf = (person: Person) => ({
  id: person.id,
  email: emailOf(person),
  identity_kind: person.email ? 'email' : 'phone',
  has_password: !!person.password,
  display_name: person.name,
  role: person.role,
  created_at: person.created_at,
  avatar: pictureOf(person),
  metadata: person.info,
  bio: person.bio,
  gender: person.gender,
  birth_date: person.birth_date,
  presence: person.presence,
});

/** Everything the client takes over after a sign-in or at its start. */
export const sessionAnswer = (
  platform: Platform,
  person: Person,
  session: object,
  result?: object,
) => ({
  ...session,
  account: accountOf(person),
  access: accessOf(platform, person),
  ...(result && { result }),
});

/** Signs the person in, unless the account is closed. */
export function welcome(
  c: Context<Visit>,
  platform: Platform,
  person: Person,
  result?: object,
  byCode = false,
) {
  if (!person.login_enabled) refuse(c, 403, 'ACCOUNT_DISABLED', 'ACCOUNT_DISABLED');
  const session = startSession(c, platform, person, byCode);
  return c.json(sessionAnswer(platform, person, session, result));
}

/** The signed-in user as the client's own store holds one, for answers that go straight into it. */
export function userOf(c: Context<Visit>, platform: Platform, person: Person) {
  const { avatar, metadata, birth_date, presence, ...account } = accountOf(person);
  return {
    ...account,
    name: person.name,
    profile_image_url: avatar,
    info: metadata,
    date_of_birth: birth_date,
    status_emoji: presence.emoji,
    status_message: presence.message,
    status_expires_at: presence.valid_until,
    token: c.var.token,
    token_type: 'Bearer',
    expires_at: c.var.session?.expires_at,
    access: accessOf(platform, person),
  };
}

export function newPerson(fields: Partial<Person>): Person {
  const created_at = now();
  return {
    id: randomUUID(),
    email: '',
    phone: '',
    name: '',
    role: 'user',
    password: null,
    must_change_password: false,
    login_enabled: true,
    avatar: '',
    bio: '',
    gender: '',
    birth_date: null,
    info: {},
    presence: {},
    settings: {},
    timezone: '',
    api_key_id: null,
    api_key: '',
    created_at,
    updated_at: created_at,
    last_active_at: 0,
    ...fields,
  };
}

/** Opens an account from what a registration form sent; its address or number is proven already. */
export async function enrol(c: Context, platform: Platform, form: Json, login: Partial<Person>) {
  requireOpenSignUp(c, platform);
  requirePassword(c, form.password);
  const person = newPerson({
    name: requireShort(c, 'name', form.name).trim() || (speaksChinese(c) ? '新用户' : 'New user'),
    role: platform.settings.read('policy').DEFAULT_USER_ROLE,
    password: await hashPassword(form.password),
    ...login,
  });
  // The person is looked for again: hashing takes a while, and another request may have won.
  requireFreeLogin(c, platform, login);
  person.avatar = keepPicture(platform, person.id, textOf(form.profile_image_url));
  return openAccount(c, platform, person);
}

/** Stores an account that somebody opens for themselves, as long as their network may have more of them. */
export function openAccount(c: Context, platform: Platform, person: Person) {
  requireOpenSignUp(c, platform);
  platform.newcomers.add(c);
  return platform.people.put(person);
}

/** Ask it before a code is sent or spent, too. */
export function requireOpenSignUp(c: Context, { newcomers, settings }: Platform) {
  const policy = settings.read('policy');
  if (!policy.ENABLE_SIGNUP) {
    refuse(c, 403, '现在不开放注册，请联系学校。', 'Sign-up is closed. Contact your school.');
  }
  if (
    policy.ENABLE_BATCH_REGISTRATION_MODE &&
    newcomers.countFrom(c) >= policy.BATCH_REGISTRATION_IP_LIMIT
  ) {
    refuse(
      c,
      429,
      '这一小时从这个网络注册的人太多，请过一会儿再试，或联系管理员。',
      'Too many accounts were created from this network in the last hour. Try again later, or contact your administrator.',
    );
  }
}

export const personByEmail = (platform: Platform, email: string) =>
  cleanEmail(email) ? platform.people.find({ email: cleanEmail(email) }) : undefined;

/** A text without digits is nobody's number, and many people have none. */
export function personByPhone(platform: Platform, phone: string) {
  const number = cleanPhone(phone);
  return number ? platform.people.find({ phone: number }) : undefined;
}

export function cleanEmail(email: unknown) {
  const address = textOf(email).trim().toLowerCase();
  return address.endsWith(SYNTHETIC_DOMAIN) ? '' : address;
}

/** The eleven digits of a mainland number, however they were written. */
export const cleanPhone = (phone: unknown) =>
  textOf(phone)
    .replace(/\D/g, '')
    .replace(/^86(?=\d{11}$)/, '');

export function requireEmail(c: Context, email: unknown) {
  const address = cleanEmail(email);
  if (!/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(address) || address.length > LONGEST_ADDRESS) {
    refuse(c, 400, '请输入有效的邮箱地址。', 'Please enter a valid email address.');
  }
  return address;
}

export function requirePhone(c: Context, phone: unknown) {
  const number = cleanPhone(phone);
  if (!/^1[3-9]\d{9}$/.test(number)) {
    refuse(c, 400, '请输入有效的手机号。', 'Please enter a valid phone number.');
  }
  return number;
}

export function requireFreeLogin(
  c: Context,
  platform: Platform,
  { email = '', phone = '' }: Partial<Person>,
) {
  // Who is signed in enters it for somebody else, or for an account they already have.
  const [chinese, english] = c.var.person ? ['。', ''] : ['，请直接登录。', ' Sign in instead.'];
  if (personByEmail(platform, email)) {
    refuse(c, 409, `这个邮箱已经注册${chinese}`, `This email already has an account.${english}`);
  }
  if (personByPhone(platform, phone)) {
    refuse(
      c,
      409,
      `这个手机号已经注册${chinese}`,
      `This phone number already has an account.${english}`,
    );
  }
}

export function requirePassword(c: Context, password: unknown): asserts password is string {
  if (isAcceptablePassword(password)) return;
  refuse(
    c,
    400,
    '密码需要 8 到 20 位，同时包含字母和数字。',
    'Password must be 8-20 characters and include letters and numbers.',
  );
}

/**
 * Whose guesses count together. A device where the person has signed in before counts for itself: whoever
 * guesses elsewhere doesn't keep them out.
 */
function guesserOf(c: Context, platform: Platform, login: string, person?: Person) {
  return `${login} ${markOf(c, platform, person)}`;
}

/** Whether somebody knows the password behind an e-mail address or id; the person may not exist. */
export async function knowsPassword(
  c: Context,
  platform: Platform,
  login: string,
  person: Person | undefined,
  password: unknown,
) {
  const guesser = `password ${guesserOf(c, platform, login, person)}`;
  platform.guesses.count(c, guesser);
  const right = await isPassword(textOf(password), person?.password);
  if (right) platform.guesses.clear(guesser);
  return right;
}

/** Refuses a wrong password. Accounts without one pass. */
export async function requireOwnPassword(c: Context<Visit>, platform: Platform, given: unknown) {
  const { person } = c.var;
  if (!person.password) return;
  if (await knowsPassword(c, platform, person.email || person.id, person, given)) return;
  refuse(c, 400, '当前密码不正确。', 'The current password is incorrect.');
}

/** Refuses unless the code that went to the target for this purpose comes back. */
function requireRightCode(
  c: Context,
  platform: Platform,
  target: string,
  purpose: string,
  code: unknown,
) {
  const person = personByEmail(platform, target) ?? personByPhone(platform, target);
  const guesser = `code ${guesserOf(c, platform, target, person)}`;
  platform.guesses.count(c, guesser, CODE);
  if (!platform.codes.isRight(target, purpose, code)) {
    refuse(
      c,
      400,
      '验证码不正确或已过期，请核对或重新发送。',
      'This code is wrong or has expired. Check it or send a new one.',
    );
  }
  platform.guesses.clear(guesser);
}

/** The same, and the code has served its purpose. */
export function requireCode(...sent: Parameters<typeof requireRightCode>) {
  requireRightCode(...sent);
  const [, platform, target, purpose] = sent;
  platform.codes.spend(target, purpose);
}

/** Where a code reaches somebody who has to show that it is them. */
export const contactOf = ({ phone, email }: Person) => phone || email;

/**
 * Before a change of what one signs in with, which whoever finds an open computer must not make: the password, or a
 * code that went to what the person has. Answers how that code is spent once the change is made.
 */
export async function requireOwner(c: Context<Visit>, platform: Platform, form: Json) {
  const { person } = c.var;
  if (person.password && form.password) {
    await requireOwnPassword(c, platform, form.password);
    return () => {};
  }
  const sent = [
    { target: contactOf(person), code: form.current_code },
    { target: person.email, code: form.email_code },
  ].find(({ target, code }) => target && code);
  if (!sent) {
    return refuse(
      c,
      400,
      '请先确认是你本人：输入当前密码，或发给你的验证码。',
      "First show that it's you: enter your current password, or the code sent to you.",
    );
  }
  requireRightCode(c, platform, sent.target, 'current', sent.code);
  return () => platform.codes.spend(sent.target, 'current');
}

export function requireCaptcha(c: Context, platform: Platform, form: Json) {
  if (platform.codes.solves(form.captcha_token, form.captcha_code)) return;
  refuse(c, 400, '图形验证码不正确，请重新输入。', 'The CAPTCHA code is wrong. Try again.');
}
