import type { Context, MiddlewareHandler } from 'hono';
import { deleteCookie, getCookie, setCookie } from 'hono/cookie';
import type { Platform } from '../platform.ts';
import type { Person, Session } from '../records.ts';
import { noteIfRoom } from './folder.ts';
import { isEncrypted } from './hosts.ts';
import { now, type Visit } from './http.ts';
import { lifetimeOf } from './lifetime.ts';
import { fingerprint, newToken } from './passwords.ts';

const COOKIE = 'tarnis_session';
const DEVICE = 'tarnis_device';
const DAY = 86_400;
/** Browsers keep no cookie longer. */
const LONGEST_COOKIE = 400 * DAY;

/** Starts a session and answers what the client keeps of it. */
export function startSession(c: Context, platform: Platform, person: Person, by_code = false) {
  const token = newToken();
  const created_at = now();
  const set = lifetimeOf(platform.settings.read('policy').JWT_EXPIRES_IN);
  // Earlier releases stored what nobody can read, too.
  const lifetime = set === undefined ? 30 * DAY : set;
  const expires_at = lifetime && created_at + lifetime;
  platform.sessions.put({
    id: fingerprint(token),
    owner: person.id,
    agent: c.req.header('user-agent') ?? '',
    created_at,
    last_active_at: created_at,
    expires_at,
    by_code,
  });
  const cookie = {
    path: '/',
    httpOnly: true,
    sameSite: 'Lax',
    secure: isEncrypted(c, platform.options),
    maxAge: LONGEST_COOKIE,
  } as const;
  // Images and frames can send no header.
  setCookie(c, COOKIE, token, {
    ...cookie,
    maxAge: Math.min(lifetime ?? LONGEST_COOKIE, LONGEST_COOKIE),
  });
  setCookie(c, DEVICE, platform.vault.seal(person.id), cookie);
  return { session_ticket: token, scheme: 'Bearer', valid_until: expires_at };
}

export function endSession(c: Context<Visit>, platform: Platform) {
  if (c.var.session) closeSession(platform, c.var.session.id);
  deleteCookie(c, COOKIE, { path: '/' });
}

/** For when whom the device knows is nobody any more. */
export const forgetDevice = (c: Context) => deleteCookie(c, DEVICE, { path: '/' });

/**
 * The mark of a device on which this person has signed in before. Base64 can be written in many ways; however
 * it comes, one mark stays one mark, or each way of writing it would get guesses of its own.
 */
export function markOf(c: Context, { vault }: Platform, person: Person | undefined) {
  const mark = getCookie(c, DEVICE) ?? '';
  const isTheirs = person && vault.open(mark) === person.id;
  return isTheirs ? Buffer.from(mark, 'base64').toString('base64') : '';
}

/** Ends a session wherever it is open, live connections included. */
export function closeSession({ sessions, realtime }: Platform, id: string) {
  realtime.signOut(id);
  return sessions.delete(id);
}

/** Ends every session of a person but the one given, as after a change of password. */
export function endOtherSessions(platform: Platform, personId: string, keep?: string) {
  for (const { id } of platform.sessions.all({ owner: personId })) {
    if (id !== keep) closeSession(platform, id);
  }
}

/** After a new password nothing stays open that was: no API key, and no session but the one given. */
export function endAllAccess(platform: Platform, personId: string, keep?: string) {
  endOtherSessions(platform, personId, keep);
  platform.people.change(personId, { api_key_id: null, api_key: '' });
}

/** Long enough for what somebody signs in for; a session that was left open on a computer is older. */
const JUST_NOW = 600;
export const hasJustSignedIn = (session?: Session) =>
  !!session && now() - session.created_at < JUST_NOW;

export const isOpen = ({ expires_at }: Session) => expires_at === null || expires_at > now();

/** The session and person behind a token, while both are valid. */
export function sessionOf(platform: Platform, token: string) {
  const session = platform.sessions.get(fingerprint(token));
  if (!session || !isOpen(session)) return null;
  const person = platform.people.get(session.owner);
  return person?.login_enabled ? { session, person } : null;
}

/**
 * Finds out who asks: by bearer token, else by cookie. Refuses nobody. A key that somebody got in an office that they
 * no longer have opens nothing.
 */
export function identify(
  platform: Platform,
  mayHoldKey: (person: Person) => boolean,
): MiddlewareHandler<Visit> {
  return async (c, next) => {
    const token = tokenOf(c);
    const session = token && sessionOf(platform, token);
    const found = session || (token && personOfKey(c, platform, token));
    if (found && (session || mayHoldKey(found.person))) {
      c.set('person', found.person);
      if (found.session) {
        c.set('session', found.session);
        c.set('token', token);
      }
      touch(platform, found);
    }
    await next();
  };
}

/** What the request brings to say who asks, whether it is still good or not. */
export const tokenOf = (c: Context) => bearerOf(c) || cookieOf(c);

const bearerOf = (c: Context) =>
  c.req
    .header('authorization')
    ?.replace(/^Bearer\s*/i, '')
    .trim() ?? '';

/**
 * Another site can make the browser send the cookie along. It may show a picture with it, but neither act nor read:
 * scripts of other origins name theirs, and bring the token.
 */
function cookieOf(c: Context) {
  const origin = c.req.header('origin');
  const shows = ['GET', 'HEAD'].includes(c.req.method) && !origin;
  return shows || isFromHere(c, origin) ? (getCookie(c, COOKIE) ?? '') : '';
}

/** Under a name without TLS browsers don't tell the site; the origin does. Cookies know no ports, so its name is enough. */
function isFromHere(c: Context, origin?: string) {
  const site = c.req.header('sec-fetch-site');
  if (site) return site === 'same-origin';
  return !origin || URL.parse(origin)?.hostname === new URL(c.req.url).hostname;
}

/** Personal API keys open what the administrators leave open to them. */
function personOfKey(c: Context, platform: Platform, token: string) {
  const policy = platform.settings.read('policy');
  if (!policy.ENABLE_API_KEYS) return null;
  if (policy.ENABLE_API_KEYS_ENDPOINT_RESTRICTIONS) {
    const open = policy.API_KEYS_ALLOWED_ENDPOINTS.split(/[,，]/).map((path) =>
      path.trim().replace(/\/+$/, ''),
    );
    if (!open.some((path) => path && `${c.req.path}/`.startsWith(`${path}/`))) return null;
  }
  const person = platform.people.find({ api_key_id: fingerprint(token) });
  return person?.login_enabled ? { person, session: undefined } : null;
}

/** Remembers, to the minute, when somebody was last here, and on which device. */
function touch(platform: Platform, { person, session }: { person: Person; session?: Session }) {
  const last_active_at = now();
  const isOld = (known: { last_active_at: number }) => last_active_at - known.last_active_at >= 60;
  noteIfRoom(() => {
    if (isOld(person)) platform.people.change(person.id, { last_active_at });
    if (session && isOld(session)) platform.sessions.change(session.id, { last_active_at });
  });
}
