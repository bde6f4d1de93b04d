/*
 * Turns the service's grouped answers into the flat configuration and user that the client reads,
 * and asks for, recognises and ends the session. Requests for the user share one helper and pass
 * through the same normalizer, but differ on refusal: with a token it is an error, with the cookie
 * alone it means a visitor. Signing out first ends the session on the service and only then clears
 * what the page has kept, so a failed request leaves local data as it was.
 */
import { toErrorMessage } from '#api/errorText.ts';
import { asFailure } from '#api/failure.ts';
import { isServedElsewhere, SYSTEM_API_BASE } from '#api/origin.ts';
import { clearPageCache } from '#api/pageCache.ts';
import { bearer, path, readFailure, readJson, send, SEND_JSON, tokenClient } from '#api/request.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { sessionStore } from '#base/browserStorage.ts';
import { asRecord, isRecord, type UnknownRecord } from '#base/records.ts';

/** A person as the service's account records describe them. */
export interface AccountUser {
  id: string;
  email: string;
  identity_kind?: 'email' | 'phone';
  display_name: string;
  /**
   * The same text as `display_name`: normalizeAccountUser fills both from one field.
   */
  name: string;
  /** Every other role than "admin" and "user" waits for its activation. */
  role: 'admin' | 'user' | 'pending';
  created_at?: number;
  profile_image_url?: string;
  info?: UnknownRecord | null;
}

/** The signed-in user. */
export interface SessionUser extends AccountUser {
  /** False for those who have only ever signed in by a code. */
  has_password?: boolean;
  bio?: string | null;
  gender?: string | null;
  date_of_birth?: string | null;
  status_emoji?: string | null;
  status_message?: string | null;
  status_expires_at?: number | null;
  /**
   * Filled from the answer's `session_ticket`, and undefined when the answer brings none.
   */
  token?: string;
  token_type?: string;
  /** Unix seconds. */
  expires_at?: number | null;
  access: UserAccess;
  new_user?: boolean;
  account_merged?: boolean;
  bound_email?: string;
  phone?: string;
}

/** What the user may do. An absent capability follows the rule of whoever asks. */
export interface UserAccess {
  capabilities?: Record<string, boolean | undefined>;
  [group: string]: unknown;
}

/** The service's configuration: its own groups, and the fields that the client reads most. */
export interface AppConfig {
  status?: boolean;
  name?: string;
  version?: string;
  default_locale?: string;
  /** True while the service has no administrator yet. */
  onboarding?: true;
  /** Model ids, joined with commas. */
  default_models?: string;
  default_pinned_models?: string;
  default_prompt_suggestions?: unknown;
  user_count?: number;
  audio?: { tts: { voice?: string; split_on?: string } };
  file?: {
    /** Megabytes. */
    max_size?: number | null;
    max_count?: number | null;
    media_processing: { enabled?: boolean; supported_content_types?: string[] };
    image_compression: { width?: number | null; height?: number | null };
  };
  ui?: { pending_user_overlay_title?: string; pending_user_overlay_content?: string };
  metadata?: { login_footer?: string; auth_logo_position?: string };
  authentication?: UnknownRecord;
  features?: Record<string, boolean | undefined>;
  capabilities?: Record<string, boolean | undefined>;
  /**
   * Keeps the service's original groups reachable beside the derived fields; their contents must
   * be checked before use.
   */
  [group: string]: unknown;
}

/**
 * Entries that are no text are dropped, so ['a', 5, 'b'] gives "a,b". Anything but an array gives
 * "", which keeps the field a string for its readers.
 */
const joinTexts = (list: unknown) =>
  Array.isArray(list) ? list.filter((entry) => typeof entry === 'string').join(',') : '';

/**
 * Adds the derived fields to the groups of the answer without changing the answer itself.
 */
export function normalizeServiceConfig(answer: unknown): AppConfig {
  const groups = asRecord(answer);
  // Without a `service` group there is nothing to derive from, and the record is returned as it
  // is; an answer that is no record ends here as {}.
  if (!groups.service) return groups;
  // A missing group reads as an empty record, so the lookups below give undefined instead of
  // throwing.
  const group = (name: string, parent = groups) => asRecord(parent[name]);

  const service = group('service');
  const defaults = group('defaults');
  const uploads = group('uploads');
  const media = group('media', uploads);
  // A `speech` group at the top wins; otherwise the one inside `execution` is read.
  const speech = groups.speech ? group('speech') : group('speech', group('execution'));
  const output = group('output', speech);
  const pending = group('interface');
  const anonymous = group('anonymous');
  // One group is chosen as a whole, not field by field. If `anonymous.interface` has a
  // `login_footer` but no `auth_logo_position`, the position stays undefined even when the general
  // `interface` group has one.
  const signIn = anonymous.interface ? group('interface', anonymous) : pending;
  // The original groups are spread first, so a derived field replaces a group of the same name.
  // `onboarding` is added only when set, because its type allows true or absence, but not false.
  const config = {
    ...groups,
    status: service.ready,
    name: service.label,
    version: service.release,
    default_locale: service.language,
    ...(group('setup').onboarding ? { onboarding: true } : {}),
    default_models: joinTexts(defaults.models),
    default_pinned_models: joinTexts(defaults.pinned_models),
    default_prompt_suggestions: defaults.starter_prompts,
    user_count: group('accounts').registered,
    audio: { tts: { voice: output.voice, split_on: output.split_rule } },
    file: {
      max_size: uploads.max_size_mb,
      max_count: uploads.max_items,
      media_processing: { enabled: media.available, supported_content_types: media.content_types },
      image_compression: group('image_resize', uploads),
    },
    ui: {
      pending_user_overlay_title: pending.pending_title,
      pending_user_overlay_content: pending.pending_message,
    },
    metadata: {
      login_footer: signIn.login_footer,
      auth_logo_position: signIn.auth_logo_position,
    },
  };
  // The cast checks nothing: apart from the joined model lists, values such as the upload limits
  // keep whatever type the service sent.
  return config as AppConfig;
}

/**
 * Only renames and selects fields, for example `avatar` to `profile_image_url`. Nothing is
 * validated, so a field that the service left out is undefined despite the type.
 */
export function normalizeAccountUser(person: unknown): AccountUser {
  const account = asRecord(person);
  return {
    id: account.id,
    email: account.email,
    identity_kind: account.identity_kind,
    display_name: account.display_name,
    name: account.display_name,
    role: account.role,
    created_at: account.created_at,
    profile_image_url: account.avatar,
    info: account.metadata,
  } as AccountUser;
}

/** An answer without access rights is no session answer, and comes back as it is. */
export function normalizeSessionUser(answer: unknown): SessionUser {
  // A user that has been through here must not be passed in again: it still has `access` but no
  // `account`, so its id, name and other account fields would come out undefined.
  if (!isRecord(answer) || !answer.access) return answer as SessionUser;
  const account = asRecord(answer.account);
  const presence = asRecord(account.presence);
  const result = asRecord(answer.result);
  // The presence of the flag counts, not its value: with `merged_account` false, `account_merged`
  // is false and `bound_email` is still filled. `phone` needs a masked number that is not empty as
  // well.
  const merged = typeof result.merged_account === 'boolean';
  return {
    ...normalizeAccountUser(account),
    has_password: account.has_password,
    bio: account.bio,
    gender: account.gender,
    date_of_birth: account.birth_date,
    status_emoji: presence.emoji,
    status_message: presence.message,
    status_expires_at: presence.valid_until,
    token: answer.session_ticket,
    token_type: answer.scheme,
    expires_at: answer.valid_until,
    access: asRecord(answer.access),
    ...(typeof result.created_account === 'boolean' ? { new_user: result.created_account } : {}),
    ...(merged ? { account_merged: result.merged_account, bound_email: result.email } : {}),
    ...(merged && result.phone_masked ? { phone: result.phone_masked } : {}),
  } as SessionUser;
}

/**
 * The configuration can be asked for without a token, as the default '' in getBootstrapConfig
 * shows. This client therefore includes cookies and does not set `alwaysAuthorize`, unlike the one
 * below.
 */
const bootstrap = tokenClient({ base: SYSTEM_API_BASE, credentials: 'include' });
const release = tokenClient({ base: SYSTEM_API_BASE, alwaysAuthorize: true });

export const getBootstrapConfig = (token = ''): Promise<AppConfig> =>
  bootstrap.get(token, path`/bootstrap`).then(normalizeServiceConfig);

export const getBackendRelease = (token: string) =>
  release.get<{ version?: string } | null>(token, path`/release`);

/** For administrators: the release that runs, and the newest there is. */
export const getVersionUpdates = (token: string) =>
  release.get<{ current: string; latest: string }>(token, path`/release/updates`);

/**
 * Every refusal is thrown here, 401 included, so that the caller learns that its token no longer
 * works. The status text serves as the fallback for the message.
 */
export async function getSessionUser(token: string): Promise<SessionUser> {
  const response = await askForUser(bearer(token));
  if (response.ok) return normalizeSessionUser(await readJson(response));
  throw await readFailure(response, (failure) => toErrorMessage(failure, response.statusText));
}

/** The user whom the session cookie names; null when it names none. */
export async function getCookieSessionUser(): Promise<SessionUser | null> {
  // No authorization is passed, so only the cookie can name the user.
  const response = await askForUser();
  if (response.ok) return normalizeSessionUser(await readJson(response));
  // Just these two mean that nobody is signed in. Any other status, such as 500, is thrown, so
  // that an outage is not mistaken for a visitor.
  if (response.status === 401 || response.status === 403) return null;
  throw await readFailure(response);
}

/**
 * Cookies go along even when a bearer token is given. The caller's headers are spread last and win
 * over the common ones.
 */
const askForUser = (authorization = {}) =>
  send('GET', path`/identity/me`, {
    headers: { ...SEND_JSON, ...authorization },
    credentials: 'include',
  });

/**
 * Ends the session on the service; one that the service no longer knows has ended already.
 * The stored token is the caller's to clear.
 */
export async function userSignOut(): Promise<{ redirect_url?: string } | null> {
  // A failure is rethrown in the common form before anything is cleared; the lines after this run
  // only when the session has ended.
  const answer = await deleteSession().catch((failure) => {
    throw asFailure(failure);
  });
  // Both may hold data of the person who has just left, and the next one on this page must not see
  // it.
  sessionStore.clear();
  clearPageCache();
  return answer;
}

async function deleteSession() {
  // The token is added only when `isServedElsewhere` holds and one is stored. In the other cases
  // the request relies on the cookie.
  const token = isServedElsewhere && readSessionToken();
  const response = await send('DELETE', path`/identity/session`, {
    headers: { ...SEND_JSON, ...(token ? bearer(token) : {}) },
    credentials: 'include',
  });
  // Returning null instead of throwing lets userSignOut go on to clear the local data.
  if (response.status === 401 || response.status === 403) return null;
  if (!response.ok) throw await readFailure(response);
  return (await readJson(response)) as { redirect_url?: string } | null;
}
