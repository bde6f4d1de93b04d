import { toErrorMessage } from '#api/errorText.ts';
import { forgetAnswers, takeAnswer } from '#api/askedAhead.ts';
import { A_DAY, MINUTES, sendNamed } from '#api/attempts.ts';
import { asFailure, Failure, refusal, usualWords, type Explain } from '#api/failure.ts';
import { PLATFORM_API_BASE } from '#api/origin.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { localStore } from '#base/browserStorage.ts';
import { isLeaving, unlessLeaving } from '#base/leavingPage.ts';

// The one way to the service. A module makes itself a `tokenClient` or a `sessionClient`, and each
// of its functions is then one line: verb, path, body.

/** Built inside the call, so that a refused value fails that call like anything else. */
export type Path = () => string;

/** path`/people/${userId}`: each value becomes one segment and can lead nowhere else. */
export function path(literals: TemplateStringsArray, ...segments: (string | number)[]): Path {
  return () => String.raw({ raw: literals }, ...segments.map(encodeSegment));
}

/** An empty id would turn "delete this one" into "delete all". */
function encodeSegment(value: string | number): string {
  const segment = String(value ?? '');
  if (['', '.', '..'].includes(segment)) throw new Failure('This item could not be found.', 404);
  return encodeURIComponent(segment);
}

/** Adds the values that are present, empty texts too, in the order given. */
export function withQuery(target: Path, query: object): Path {
  const present = Object.entries(query).filter(([, value]) => value != null);
  return () => `${target()}?${new URLSearchParams(present)}`;
}

/** Adds the conditions that are filled in. */
export function withFilter(target: Path, filter: object = {}): Path {
  const filled = Object.entries(filter).filter(([, value]) => String(value ?? '').trim());
  return filled.length ? withQuery(target, Object.fromEntries(filled)) : target;
}

type Headers = Record<string, string>;

export const ACCEPT_JSON: Headers = { Accept: 'application/json' };
export const SEND_JSON: Headers = { 'Content-Type': 'application/json' };
export const JSON_BOTH_WAYS: Headers = { ...ACCEPT_JSON, ...SEND_JSON };
export const bearer = (token: string): Headers => ({ Authorization: `Bearer ${token}` });

export interface Message {
  base?: string;
  headers?: Headers;
  /** A form, or whatever JSON can hold. */
  body?: unknown;
  credentials?: RequestCredentials;
  signal?: AbortSignal;
}

/** The service's answer as it comes, whatever its status. */
export async function send(method: string, target: Path, message: Message = {}): Promise<Response> {
  const { base = PLATFORM_API_BASE, credentials, signal } = message;
  // Refusals and notices are worded by the service. Without a choice the browser names its own language.
  const language = localStore.read('tn.locale');
  const headers = language ? { 'Accept-Language': language, ...message.headers } : message.headers;
  const body = message.body instanceof FormData ? message.body : JSON.stringify(message.body);
  const keepalive = isLeaving() && String(body).length <= LONGEST_KEPT_ALIVE;
  const address = base + target();
  const call =
    (method === 'GET' && takeAnswer(address, headers?.Authorization)) ||
    fetch(address, { method, headers, body, credentials, signal, keepalive });
  const response = await unlessLeaving(call).finally(() => {
    if (method !== 'GET') forgetAnswers();
  });
  if (response.status in REFUSED)
    globalThis.window?.dispatchEvent(new Event(REFUSED[response.status]));
  return response;
}

/** Told to the window when the service asks for a session, and when the person has no right to something. */
export const UNAUTHORIZED = 'tarnis:unauthorized';
export const FORBIDDEN = 'tarnis:forbidden';
const REFUSED: Record<number, string> = { 401: UNAUTHORIZED, 403: FORBIDDEN };

/**
 * What a page sends while it is left, such as deletions that could be undone until then, must arrive.
 * Browsers keep 64 KiB alive; a character takes up to three bytes.
 */
const LONGEST_KEPT_ALIVE = 20_000;

/** The parsed answer; null when it is empty. */
export async function readJson(response: Response): Promise<unknown> {
  const text = await unlessLeaving(response.text());
  try {
    return text ? JSON.parse(text) : null;
  } catch {
    throw new SyntaxError('Invalid JSON');
  }
}

export const readBlob = (response: Response): Promise<Blob> => response.blob();

/** The failure to throw for a refused call, in the service's own words where it has any. */
export async function readFailure(response: Response, explain = usualWords): Promise<Failure> {
  const body: unknown = await response.json().catch(() => null);
  return refusal(body, response.status, explain);
}

const verbs = <Call>(call: (method: string, isOnceFor?: number) => Call) => ({
  get: call('GET'),
  post: call('POST'),
  /** For all that creates something: sent again because its answer got lost, it still makes one. */
  postOnce: call('POST', A_DAY),
  /** The same for what people also do again on purpose, such as reminding: later it is done again. */
  postAgain: call('POST', MINUTES),
  put: call('PUT'),
  patch: call('PATCH'),
  remove: call('DELETE'),
});

export interface TokenClientOptions {
  base?: string;
  headers?: Headers;
  language?: () => string;
  /** Sends `Authorization` for an empty token, too. */
  alwaysAuthorize?: boolean;
  credentials?: RequestCredentials;
  read?: (response: Response) => Promise<unknown>;
  explain?: Explain;
}

type TokenCall = <Answer = unknown>(
  token: string,
  target: Path,
  body?: unknown,
  /** Where this one call differs from its client. */
  special?: TokenClientOptions,
) => Promise<Answer>;

/**
 * Calls whose token the caller hands over. Every failure, one of the network included, is thrown as
 * a `Failure`.
 */
export function tokenClient(usual: TokenClientOptions = {}) {
  const call =
    (method: string, isOnceFor = 0) =>
    async (token: string, target: Path, body?: unknown, special?: TokenClientOptions) => {
      const options = {
        headers: SEND_JSON,
        read: readJson,
        explain: usualWords,
        ...usual,
        ...special,
      };
      const { base, credentials, language, alwaysAuthorize } = options;
      const headers = {
        ...options.headers,
        ...(language ? { 'Accept-Language': language() } : {}),
        ...(alwaysAuthorize || token ? bearer(token) : {}),
      };
      const ask = async (name?: Headers) => {
        const message = { base, headers: { ...headers, ...name }, body, credentials };
        const response = await send(method, target, message);
        if (!response.ok) throw await readFailure(response, options.explain);
        return options.read(response);
      };
      try {
        return await (isOnceFor ? sendNamed(target(), body, ask, isOnceFor) : ask());
      } catch (failure) {
        throw asFailure(failure, options.explain);
      }
    };
  return verbs((...how) => call(...how) as TokenCall);
}

export interface SessionClientOptions {
  headers?: (hasBody: boolean) => Headers;
  /** Reads the answer, a refused one too. */
  read?: (response: Response) => Promise<unknown>;
}

type SessionCall = <Answer = unknown>(target: Path, body?: unknown) => Promise<Answer>;

/**
 * Calls that take the stored token and the session's cookie themselves. A refused call throws a
 * `Failure`; an error of the network reaches the caller as it is.
 */
export function sessionClient(options: SessionClientOptions = {}) {
  const { headers = (hasBody) => (hasBody ? SEND_JSON : ACCEPT_JSON), read = readAnswer } = options;
  const call =
    (method: string, isOnceFor = 0) =>
    async (target: Path, body?: unknown) => {
      const token = readSessionToken();
      const usual = { ...headers(body !== undefined), ...(token ? bearer(token) : {}) };
      const ask = async (name?: Headers) => {
        const message = { headers: { ...usual, ...name }, body, credentials: 'include' } as const;
        return read(await send(method, target, message));
      };
      return isOnceFor ? sendNamed(target(), body, ask, isOnceFor) : ask();
    };
  return verbs((...how) => call(...how) as SessionCall);
}

export async function readAnswer(response: Response): Promise<unknown> {
  if (response.ok) return readJson(response);
  throw await readFailure(response, (failure, status) =>
    toErrorMessage(failure, `Request failed with status ${status}`),
  );
}
