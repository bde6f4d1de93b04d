/*
 * Starts a service for tests and gives them the means to talk to it as any person. Signing in
 * yields a token, which is then used either for HTTP calls or for a realtime socket. Codes that
 * the service sends out are read back through its control routes, so that tests can answer a
 * captcha. Agreeing to invitations works directly on the platform, without HTTP.
 */
import { io } from 'socket.io-client';
import { afterAll } from 'vitest';
import { createService } from './app.ts';
import type { Json } from './base/http.ts';
import type { Options, Platform } from './platform.ts';
import { accept, invitationsOf } from './school/invitations.ts';

export const API = '/tarnis/platform/v2';
export const CHAT = '/tarnis/inference/runtime/chat/completions';

/** Somebody agrees to every place that they are offered. */
export function agree(platform: Platform, id: string) {
  const person = platform.people.get(id)!;
  for (const invitation of invitationsOf(platform, person)) accept(platform, person, invitation);
}

/** A service of the test's own on loopback, which answers as fast as it can. */
export async function startService(options: Partial<Options> = {}) {
  // The test's options come last and so override control and pace.
  const service = await createService({ control: true, pace: 0, ...options });
  const address = await service.listen();
  const closed = { done: false };
  // A test may close the service itself, for instance before its data folder is removed; the flag
  // then makes the later call from afterAll do nothing.
  const close = async () => {
    if (!closed.done) await service.close();
    closed.done = true;
  };
  afterAll(close);

  /** Calls as somebody: give a token, or headers of your own. */
  const as = (who: string | HeadersInit) => {
    // An empty string gives a header without a token, which the helpers below use for calls made
    // before anybody has signed in.
    const headers = typeof who === 'string' ? { Authorization: `Bearer ${who}` } : who;
    // A path like /phone-auth/captcha gets the API prefix, one that begins with /tarnis stays as
    // it is. FormData is passed on untouched, because fetch must set its multipart boundary
    // itself.
    const send = (method: string, path: string, body?: unknown) =>
      fetch(address + (path.startsWith('/tarnis') ? path : API + path), {
        method,
        headers,
        body: body instanceof FormData ? body : JSON.stringify(body),
      });
    // Throws with status and body on any failure; a test that expects an error status uses send
    // instead.
    const read = async <T = Json>(...call: Parameters<typeof send>): Promise<T> => {
      const response = await send(...call);
      if (!response.ok) throw new Error(`${response.status} ${await response.text()}`);
      return response.json();
    };
    return { send, read };
  };

  const signIn = async (person: string) => {
    const session = await as('').read<{ session_ticket: string }>(
      'POST',
      '/tarnis/control/sign-in',
      { person },
    );
    return session.session_ticket;
  };
  /** The newest code that went to an address or number. */
  const codeFor = async (target: string) => {
    const codes = await as('').read<{ target: string; code: string }[]>(
      'GET',
      '/tarnis/control/codes',
    );
    // Takes the first match, so it relies on the route listing the newest code first; undefined if
    // none was sent.
    return codes.find((sent) => sent.target === target)?.code;
  };
  const captcha = async () => {
    const { token } = await as('').read<{ token: string }>('GET', '/phone-auth/captcha');
    return { captcha_token: token, captcha_code: await codeFor(token) };
  };
  const connect = async (token: string) => {
    const socket = io(address, {
      path: '/tarnis/realtime',
      transports: ['websocket'],
      reconnectionDelay: 10,
      auth: { session_ticket: token },
    });
    await new Promise<void>((resolve) => socket.on('connect', resolve));
    return socket;
  };
  // The own close has to follow the spread, or service.close would take its place and the flag
  // would be bypassed.
  return { ...service, close, address, as, signIn, codeFor, captcha, connect };
}
