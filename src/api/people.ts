import { toErrorMessage } from '#api/errorText.ts';
import type { Captcha, PasswordChange, PhoneBinding, SentCode } from '#api/identity.ts';
import { path, tokenClient, withQuery } from '#api/request.ts';
import type { AccountUser } from '#api/session.ts';
import type { UserSettings } from '#app/settingsRecord.ts';
import { localStore } from '#base/browserStorage.ts';
import type { UnknownRecord } from '#base/records.ts';

const people = tokenClient({ alwaysAuthorize: true });
const IN_LANGUAGE = { language: getPeopleRequestLanguage };

/** Without a choice of the user this service answers in Chinese. */
export function getPeopleRequestLanguage(): string {
  return localStore.read('tn.locale') ?? 'zh-CN';
}

/** A person as others see them. */
export interface Person {
  id: string;
  name: string;
  email?: string;
  bio?: string;
  is_active?: boolean;
  status_emoji?: string;
  status_message?: string;
  groups?: { name: string }[];
}
/** An account as administrators see it. */
export interface AdminUserRow {
  id: string;
  name: string;
  email: string;
  role: AccountUser['role'];
  phone_masked?: string;
  info?: { phone_auth?: { phone?: string }; [field: string]: unknown } | null;
  /** Unix seconds. */
  last_active_at?: number | null;
  created_at: number;
  profile_image_url?: string;
  /** Absent counts as true. */
  login_enabled?: boolean;
  identity_kind?: AccountUser['identity_kind'];
}
export interface AccountChange {
  profile_image_url?: string;
  role: string;
  email: string;
  name: string;
  password?: string;
  login_enabled?: boolean;
}
/** The user's own profile. */
export interface MobileMeProfile {
  id?: string;
  name?: string;
  nickname?: string;
  username?: string;
  email?: string;
  identity_kind?: string;
  phone_bound?: boolean;
  phone_masked?: string;
  bio?: string;
  gender?: 'male' | 'female' | 'secret';
  region?: string;
  profile_image_url?: string;
  info?: UnknownRecord;
}
export interface LoginDevice {
  id: string;
  name: string;
  current: boolean;
  /** Unix seconds. */
  last_active_at?: number;
}
export interface DeletionPreflight {
  allowed: boolean;
  requires_password: boolean;
  /** What the user must type; "DELETE" when absent. */
  confirmation?: string;
  blocked_reason?: 'primary_admin' | 'last_admin' | 'old_session';
}

export const getUserSettings = (token: string) =>
  people.get<{ ui?: UserSettings } | null>(token, path`/people/user/settings`);

export const updateUserSettings = (token: string, settings: { ui: UserSettings }) =>
  people.post(token, path`/people/user/settings/update`, settings);

export const updateUserInfo = (token: string, fields: object) =>
  people.post(token, path`/people/user/info/update`, fields);

export interface UserStatus {
  status_emoji?: string | null;
  status_message?: string | null;
  status_expires_at?: number | null;
}

export const updateUserStatus = (token: string, fields: UserStatus) =>
  people.post<(AccountUser & UserStatus) | null>(token, path`/people/user/status/update`, fields);

/** Stores where the device is, and gives it as text; null when that cannot be found out. */
export async function getAndUpdateUserLocation(token: string): Promise<string | null> {
  const { NO_LOCATION, readDeviceLocation } = await import('#app/native/deviceLocation.ts');
  const location = await readDeviceLocation().catch(() => NO_LOCATION);
  if (location === NO_LOCATION) {
    console.info('Failed to get user location');
    return null;
  }
  await updateUserInfo(token, { location });
  return location;
}

const listQuery = (query?: string, orderBy?: string, direction?: string, page = 1) => ({
  page,
  query: query || null,
  order_by: orderBy || null,
  direction: direction || null,
});

export const getUsers = (
  token: string,
  query?: string,
  orderBy?: string,
  direction?: string,
  page?: number,
  phoneBinding?: string,
) =>
  people.get<{ users: AdminUserRow[]; total: number }>(
    token,
    withQuery(path`/people/`, {
      ...listQuery(query, orderBy, direction, page),
      phone_binding: phoneBinding || null,
    }),
  );

export const searchUsers = (token: string, ...query: Parameters<typeof listQuery>) =>
  people.get<{ users: Person[] } | Person[]>(
    token,
    withQuery(path`/people/search`, listQuery(...query)),
  );

export const getAllUsers = (token: string) =>
  people.get<{ users: AdminUserRow[] }>(token, path`/people/all`);

export const getUserById = (token: string, userId: string) =>
  people.get<Person>(token, path`/people/${userId}`);

export const updateUserById = (token: string, userId: string, user: AccountChange) =>
  people.post(token, path`/people/${userId}/update`, {
    profile_image_url: user.profile_image_url,
    role: user.role,
    email: user.email,
    name: user.name,
    password: user.password || undefined,
    login_enabled: typeof user.login_enabled === 'boolean' ? user.login_enabled : undefined,
  });

export const deleteUserById = (token: string, userId: string) =>
  people.remove(token, path`/people/${userId}`);

export const getMobileMeProfile = (token: string) =>
  people.get<MobileMeProfile>(token, path`/people/me`);

export const updateMobileMeProfile = (token: string, fields: Partial<MobileMeProfile>) =>
  people.put<MobileMeProfile>(token, path`/people/me`, fields);

export function uploadMobileMeAvatar(token: string, file: File) {
  const form = new FormData();
  form.append('file', file);
  type Answer = { user?: MobileMeProfile; profile_image_url?: string };
  return people.post<Answer>(token, path`/people/me/avatar`, form, { headers: {} });
}

export const getMobileMeDevices = (token: string) =>
  people.get<LoginDevice[]>(token, path`/people/me/devices`);

export const deleteMobileMeDevice = (token: string, deviceId: string) =>
  people.remove<{ revoked?: boolean } | null>(token, path`/people/me/devices/${deviceId}`);

export const updateMobileMePassword = (
  token: string,
  oldPassword: string,
  newPassword: string,
  currentCode = '',
) =>
  people.put<PasswordChange | null>(token, path`/people/me/password`, {
    old_password: oldPassword,
    new_password: newPassword,
    current_code: currentCode || undefined,
  });

export const sendMobileMeEmailCode = (token: string, email: string) =>
  people.post<SentCode>(token, path`/people/me/email/send-code`, { email }, IN_LANGUAGE);

export const bindMobileMeEmail = (
  token: string,
  email: string,
  code: string,
  password = '',
  currentCode = '',
) =>
  people.post<{ token?: string; account_merged?: boolean } | null>(
    token,
    path`/people/me/email/bind`,
    {
      email,
      code,
      password: password || undefined,
      current_code: currentCode || undefined,
    },
    IN_LANGUAGE,
  );

export const sendMobileMePhoneCode = (token: string, phone: string, captcha?: Captcha) =>
  people.post<SentCode>(
    token,
    path`/people/me/phone/send-code`,
    { phone, captcha_token: captcha?.token, captcha_code: captcha?.code },
    IN_LANGUAGE,
  );

/** Sends a code to the account's e-mail address. */
export const sendMobileMePhoneEmailCode = (token: string) =>
  people.post<SentCode>(token, path`/people/me/phone/email-code/send`, undefined, IN_LANGUAGE);

export const bindMobileMePhone = (
  token: string,
  phone: string,
  code: string,
  currentPhone = '',
  currentCode = '',
  emailCode = '',
  password = '',
) =>
  people.post<PhoneBinding>(
    token,
    path`/people/me/phone/bind`,
    {
      phone,
      code,
      current_phone: currentPhone || undefined,
      current_code: currentCode || undefined,
      email_code: emailCode || undefined,
      password: password || undefined,
    },
    IN_LANGUAGE,
  );

export const getMyAccountDeletionPreflight = (token: string) =>
  people.get<DeletionPreflight>(token, path`/people/me/deletion`, undefined, {
    credentials: 'include',
    explain: (failure) => toErrorMessage(failure, 'Unable to verify account deletion.'),
  });

/** The account is gone only when both answers are true. */
export const deleteMyAccount = (token: string, confirmation: string, password?: string | null) =>
  people.post<{ success?: boolean; identity_revoked?: boolean } | null>(
    token,
    path`/people/me/deletion`,
    { confirmation, password: password || null },
    {
      credentials: 'include',
      explain: (failure) => toErrorMessage(failure, 'Unable to delete this account.'),
    },
  );
