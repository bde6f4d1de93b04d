/*
 * Sends the requests by which people sign up, sign in, prove an e-mail address or phone number and
 * change their account, and by which administrators set the rules for that. Calls made before
 * there is a session pass an empty token and the `VISITOR` options; the others take the caller's
 * token. Codes need two calls in order: one that sends the code, then one that carries what the
 * user typed. Answers that describe a signed-in user go through `normalizeSessionUser`, so sign-in
 * by password and by phone end in the same shape. No session is kept here.
 */
import { path, tokenClient } from '#api/request.ts';
import {
  normalizeAccountUser,
  normalizeSessionUser,
  type AccountUser,
  type SessionUser,
} from '#api/session.ts';
import { localStore } from '#base/browserStorage.ts';

const identity = tokenClient();

export function getIdentityRequestLanguage(): string {
  // `??` moves on only when nothing is stored, while `||` also replaces an empty browser language.
  // The optional chaining lets this run where there is no `navigator`; the result is then "en-US".
  return localStore.read('tn.locale') ?? (globalThis.navigator?.language || 'en-US');
}

/**
 * Holds the function, not its result: calling it here would fix the language at the moment the
 * module loads, and a later change of "tn.locale" would go unnoticed.
 */
const IN_LANGUAGE = { language: getIdentityRequestLanguage };
/** Before there is a session, the service sets its cookie with these. */
const VISITOR = { ...IN_LANGUAGE, credentials: 'include' } as const;
/**
 * A call takes a single options object, so where the language is wanted too,
 * `sendCurrentPhoneCode` spreads both into a new one.
 */
const ALWAYS = { alwaysAuthorize: true };

/**
 * `token` is the one that came with the `CaptchaImage`, `code` is what the user read in it. Keep
 * the two together when a new picture is loaded.
 */
export interface Captcha {
  token: string;
  code: string;
}
export interface CaptchaImage {
  token: string;
  image: string;
}
export interface SentCode {
  /** Seconds until another code can be sent; 60 when absent. */
  cooldown_seconds?: number;
  /** Services without a mail or message gateway hand the code back. */
  preview_code?: string;
}
/**
 * Read this before `sendCurrentPhoneCode`: `direct_code_supported` decides whether that call needs
 * its `verification`. The masked `phone` is for display and cannot serve as the full number there.
 */
export interface PhoneBinding {
  bound: boolean;
  /** Masked. */
  phone?: string;
  /** When false, a code goes to the current number only after it was typed in full, with a captcha. */
  direct_code_supported?: boolean;
}
export interface AdminContact {
  name: string;
  email: string;
}
/** The rules of signing up and in; keys that the client does not show travel back unchanged. */
export interface AdminPolicy {
  DEFAULT_USER_ROLE?: 'pending' | 'user' | 'admin';
  ENABLE_SIGNUP?: boolean;
  ENABLE_EMAIL_VERIFICATION_CODE?: boolean;
  ENABLE_BATCH_REGISTRATION_MODE?: boolean;
  BATCH_REGISTRATION_IP_LIMIT?: number | null;
  SHOW_ADMIN_DETAILS?: boolean;
  ADMIN_EMAIL?: string;
  PENDING_USER_OVERLAY_TITLE?: string;
  PENDING_USER_OVERLAY_CONTENT?: string;
  ENABLE_API_KEYS?: boolean;
  ENABLE_API_KEYS_ENDPOINT_RESTRICTIONS?: boolean;
  /** Paths, parted by commas. */
  API_KEYS_ALLOWED_ENDPOINTS?: string;
  /** Such as "30m" or "10d"; "-1" is for ever. */
  JWT_EXPIRES_IN?: string;
  ENABLE_TARNIS_MOMENTS?: boolean;
  ENABLE_FOLDERS?: boolean;
  FOLDER_MAX_FILE_COUNT?: number | null;
  ENABLE_USER_STATUS?: boolean;
  /**
   * A copy built from only the keys named above would lose the others on saving. Spread the policy
   * that was read and change fields on that copy.
   */
  [key: string]: unknown;
}
interface MailServer {
  host: string;
  port: string | number;
  username: string;
  password: string;
  sent_from: string;
}
export type SmtpSettings = Partial<MailServer> & { ENABLE_SMTP?: boolean };
/**
 * Reading and writing differ: what is read has `ENABLE_SMTP` and may lack any field, what is
 * written has `enable_smtp` and needs all five server fields. Settings that were read can't be
 * sent back as they are.
 */
export type SmtpUpdate = MailServer & { enable_smtp: boolean };

/**
 * Without a captcha both captcha fields are undefined, and JSON leaves such fields out.
 */
export const userSignIn = (email: string, password: string, captcha?: Captcha) =>
  identity
    .post(
      '',
      path`/identity/session`,
      { email, password, captcha_token: captcha?.token, captcha_code: captcha?.code },
      VISITOR,
    )
    .then(normalizeSessionUser);

export const userSignUp = (
  name: string,
  email: string,
  password: string,
  profileImageUrl?: string,
) =>
  identity
    .post(
      '',
      path`/identity/enrollment`,
      { name, email, password, profile_image_url: profileImageUrl },
      VISITOR,
    )
    .then(normalizeSessionUser);

/** Administrators create accounts with it. */
export async function addUser(
  token: string,
  name: string,
  email: string,
  password: string,
  role = 'pending',
  profileImageUrl?: string,
): Promise<AccountUser> {
  // An empty image address becomes undefined and so drops out of the JSON, instead of being sent
  // as an empty string.
  const body = { name, email, password, role, profile_image_url: profileImageUrl || undefined };
  type Answer = AccountUser & { account?: unknown };
  const answer = await identity.postOnce<Answer>(token, path`/identity/accounts`, body);
  // Two shapes are accepted: `{ account: … }` is unwrapped and normalized, an answer without
  // `account` is handed on as it came.
  return answer?.account ? normalizeAccountUser(answer.account) : answer;
}

/** What the service says of a new password. */
export interface PasswordChange {
  /** An API key has ended with the old one. */
  key_ended?: boolean;
}

/**
 * Before it changes how somebody signs in, the service asks for the password, or for the code that went to what they
 * have: `currentCode`, here and in the calls below.
 */
export const updateUserPassword = (
  token: string,
  password: string,
  newPassword: string,
  currentCode = '',
) =>
  identity.post<PasswordChange | null>(token, path`/identity/password`, {
    password,
    new_password: newPassword,
    current_code: currentCode || undefined,
  });

/**
 * The purpose has to fit the call that follows: "register" for `registerWithEmailCode`, "reset"
 * for `resetPasswordWithEmailCode`. The default is signing up, so a reset must name its purpose.
 */
export const sendEmailVerificationCode = (
  email: string,
  purpose: 'register' | 'reset' = 'register',
) => identity.post<SentCode>('', path`/identity/verification/send`, { email, purpose }, VISITOR);

export const registerWithEmailCode = (
  name: string,
  email: string,
  password: string,
  code: string,
  profileImageUrl?: string,
) =>
  identity
    .post(
      '',
      path`/identity/verification/register`,
      { name, email, password, code, profile_image_url: profileImageUrl },
      VISITOR,
    )
    .then(normalizeSessionUser);

/**
 * Whoever forgot the password has no session, so the address and the code stand in for a token.
 * The answer is not read as a session user; signing in stays a call of its own.
 */
export const resetPasswordWithEmailCode = (email: string, code: string, newPassword: string) =>
  identity.post(
    '',
    path`/identity/verification/reset-password`,
    { email, code, new_password: newPassword },
    VISITOR,
  );

/**
 * "login" goes before `phoneSignIn`, "register" before `phoneSignUp`, "reset" before
 * `resetPasswordWithPhoneCode`, and "bind" is for the new number in `bindPhone`. Even "bind" is
 * sent with an empty token.
 */
export const sendPhoneAuthCode = (
  phone: string,
  purpose: 'login' | 'register' | 'reset' | 'bind' = 'login',
  captcha?: Captcha,
) =>
  identity.post<SentCode>(
    '',
    path`/phone-auth/send`,
    { phone, purpose, captcha_token: captcha?.token, captcha_code: captcha?.code },
    VISITOR,
  );

export const phoneSignIn = (phone: string, code: string) =>
  identity.post('', path`/phone-auth/session`, { phone, code }, VISITOR).then(normalizeSessionUser);

export const phoneSignUp = (
  phone: string,
  code: string,
  name: string,
  password: string,
  profileImageUrl?: string,
) =>
  identity
    .post(
      '',
      path`/phone-auth/enrollment`,
      { phone, code, name, password, profile_image_url: profileImageUrl },
      VISITOR,
    )
    .then(normalizeSessionUser);

export const resetPasswordWithPhoneCode = (phone: string, code: string, newPassword: string) =>
  identity.post(
    '',
    path`/phone-auth/reset-password`,
    { phone, code, new_password: newPassword },
    VISITOR,
  );

/**
 * The `undefined` keeps the third place free, so that the options land in the fourth.
 */
export const getPhoneAuthCaptcha = () =>
  identity.get<CaptchaImage>('', path`/phone-auth/captcha`, undefined, VISITOR);

export const getPhoneBinding = (token: string) =>
  identity.get<PhoneBinding>(token, path`/phone-auth/phone`);

/** Sends a code to the number that is bound now, or to the e-mail address of whoever has none. */
export const sendCurrentPhoneCode = (
  token: string,
  verification?: { phone: string; captchaToken: string; captchaCode: string } | null,
) =>
  identity.post<SentCode>(
    token,
    path`/phone-auth/send-current-code`,
    {
      phone: verification?.phone,
      captcha_token: verification?.captchaToken,
      captcha_code: verification?.captchaCode,
    },
    { ...IN_LANGUAGE, ...ALWAYS },
  );

/**
 * `code` belongs to the new number; the other codes prove who is asking. Somebody without a number
 * has only the code from their e-mail: `bindPhone(token, phone, '111111', '', '', '222222')` sends
 * `new_phone`, `code` and `email_code`, as the empty values become undefined. The codes are all
 * strings in a row, so mind their order.
 */
export const bindPhone = (
  token: string,
  newPhone: string,
  code: string,
  currentPhone = '',
  currentCode = '',
  emailCode = '',
) =>
  identity.post<PhoneBinding>(
    token,
    path`/phone-auth/bind-phone`,
    {
      new_phone: newPhone,
      code,
      current_phone: currentPhone || undefined,
      current_code: currentCode || undefined,
      email_code: emailCode || undefined,
    },
    IN_LANGUAGE,
  );

export const sendBindEmailCode = (token: string, email: string) =>
  identity.post<SentCode>(token, path`/phone-auth/bind-email/send`, { email }, IN_LANGUAGE);

/**
 * Takes the code that `sendBindEmailCode` sent to the same address. Unlike `changeLoginEmail`, it
 * answers with a whole session user.
 */
export const bindLoginEmail = (
  token: string,
  email: string,
  code: string,
  password = '',
  currentCode = '',
) =>
  identity
    .post(
      token,
      path`/phone-auth/bind-email`,
      {
        email,
        code,
        password: password || undefined,
        current_code: currentCode || undefined,
      },
      IN_LANGUAGE,
    )
    .then(normalizeSessionUser);

/**
 * Needs two codes, one for the address in use and one for the new address. The answer may be null
 * or lack a `token`, so look for one before replacing the token in hand.
 */
export const changeLoginEmail = (
  token: string,
  currentEmailCode: string,
  newEmail: string,
  newEmailCode: string,
  password = '',
) =>
  identity.post<{ token?: string } | null>(
    token,
    path`/phone-auth/change-email`,
    {
      current_email_code: currentEmailCode,
      new_email: newEmail,
      new_email_code: newEmailCode,
      password: password || undefined,
    },
    ALWAYS,
  );

export type ProfileFields = Partial<
  Pick<SessionUser, 'name' | 'profile_image_url' | 'bio' | 'gender' | 'date_of_birth'>
>;

/**
 * Sends just the fields that are given; an empty string does go out, unlike an undefined field.
 */
export const updateUserProfile = (token: string, profile: ProfileFields) =>
  identity.post(token, path`/identity/profile`, profile);

/** Nobody waits for this: it never fails. */
export async function updateUserTimezone(token: string, timezone: string): Promise<void> {
  // With the rejection caught here, callers can drop the promise without causing an unhandled
  // rejection.
  await identity.post(token, path`/identity/timezone`, { timezone }).catch(() => null);
}

type ApiKeyAnswer = { api_key?: string } | null;

/**
 * Undefined means that the answer was empty or held no key; a failed request still rejects.
 */
export const getAPIKey = (token: string) =>
  identity
    .get<ApiKeyAnswer>(token, path`/identity/personal-token`, undefined, ALWAYS)
    .then((answer) => answer?.api_key);

/**
 * Shares its path with `getAPIKey`; the method alone makes the difference between reading a key
 * and creating one.
 */
export const createAPIKey = (token: string) =>
  identity
    .post<ApiKeyAnswer>(token, path`/identity/personal-token`, undefined, ALWAYS)
    .then((answer) => answer?.api_key);

/** Whom a user can ask whose account waits for its activation. */
export const getAdminSummary = (token: string) =>
  identity.get<AdminContact | null>(token, path`/identity/admin/summary`, undefined, ALWAYS);

export const getIdentityPolicy = (token: string) =>
  identity.get<AdminPolicy>(token, path`/identity/admin/policy`, undefined, ALWAYS);

export const updateIdentityPolicy = (token: string, policy: AdminPolicy) =>
  identity.post<AdminPolicy>(token, path`/identity/admin/policy`, policy, ALWAYS);

export const getSmtpPolicy = (token = '') =>
  identity.get<SmtpSettings>(token, path`/identity/admin/policy/smtp`);

export const updateSmtpPolicy = (token: string, settings: SmtpUpdate) =>
  identity.post(token, path`/identity/admin/policy/smtp`, settings);
