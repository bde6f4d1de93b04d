import type { Context, MiddlewareHandler } from 'hono';
import { deleteCookie, getCookie, setCookie } from 'hono/cookie';
import type { Platform } from '../platform.ts';
import type { Person } from '../records.ts';
import { now, type Visit } from './http.ts';
import { fingerprint, newToken } from './passwords.ts';

const COOKIE = 'tarnis_session';
const LIFETIME = 30 * 24 * 3600;

/** Starts a session and answers what the client keeps of it. */
export function startSession(c: Context, platform: Platform, person: Person) {
  const token = newToken();
  const created_at = now();
  const expires_at = created_at + LIFETIME;
  platform.sessions.put({
    id: fingerprint(token),
    owner: person.id,
    agent: c.req.header('user-agent') ?? '',
    created_at,
    last_active_at: created_at,
    expires_at,
  });
  // Images and frames can send no header.
  setCookie(c, COOKIE, token, { path: '/', httpOnly: true, sameSite: 'Lax', maxAge: LIFETIME });
  return { session_ticket: token, scheme: 'Bearer', valid_until: expires_at };
}

export function endSession(c: Context<Visit>, platform: Platform) {
  if (c.var.session) platform.sessions.delete(c.var.session.id);
  deleteCookie(c, COOKIE, { path: '/' });
}

/** The session and person behind a token, while both are valid. */
export function sessionOf(platform: Platform, token: string) {
  const session = platform.sessions.get(fingerprint(token));
  if (!session || session.expires_at <= now()) return null;
  const person = platform.people.get(session.owner);
  return person?.login_enabled ? { session, person } : null;
}

/** Finds out who asks: by bearer token, else by cookie. Refuses nobody. */
export function identify(platform: Platform): MiddlewareHandler<Visit> {
  return async (c, next) => {
    const token = bearerOf(c) || cookieOf(c);
    const found = token ? (sessionOf(platform, token) ?? personOfKey(platform, token)) : null;
    if (found) {
      c.set('person', found.person);
      if (found.session) c.set('session', found.session);
      touch(platform, found);
    }
    await next();
  };
}

const bearerOf = (c: Context) =>
  c.req
    .header('authorization')
    ?.replace(/^Bearer\s*/i, '')
    .trim() ?? '';

/** A page of another origin can make the browser send the cookie: it counts only for our own. */
function cookieOf(c: Context) {
  const origin = c.req.header('origin');
  if (origin && URL.parse(origin)?.host !== c.req.header('host')) return '';
  return getCookie(c, COOKIE) ?? '';
}

function personOfKey(platform: Platform, token: string) {
  if (!token.startsWith('tk-')) return null;
  const person = platform.people.find({ api_key: token });
  return person?.login_enabled ? { person, session: undefined } : null;
}

/** Remembers when somebody was last here, to the minute. */
function touch(platform: Platform, found: { person: Person; session?: { id: string } }) {
  const last_active_at = now();
  if (last_active_at - found.person.last_active_at < 60) return;
  platform.people.change(found.person.id, { last_active_at });
  if (found.session) platform.sessions.change(found.session.id, { last_active_at });
}
