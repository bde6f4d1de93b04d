/*
 * Reads and changes the connections to model providers, tries them out, and sends chats for
 * completion. `complete` posts each chat: the two streaming calls hand its response on unread,
 * with a controller to abort it, while `submitChatCompletion` lets `readCompletion` turn the body
 * into an answer or an error. Settings and connections have a client each because their failures
 * are worded differently.
 */
import { NETWORK_PROBLEM_MESSAGE, toErrorMessage } from '#api/errorText.ts';
import { asFailure, refusal } from '#api/failure.ts';
import { INFERENCE_CLOUD_BASE, INFERENCE_RUNTIME_BASE } from '#api/origin.ts';
import { bearer, JSON_BOTH_WAYS, path, send, SEND_JSON, tokenClient } from '#api/request.ts';
import { unlessLeaving } from '#base/leavingPage.ts';
import { parseJson } from '#base/records.ts';
import { textKey } from '#base/textKey.ts';

/** The connections to model providers. The lists go by the connection's position. */
export interface CloudInferenceConfig {
  ENABLE_CLOUD_INFERENCE: boolean;
  CLOUD_INFERENCE_URLS: string[];
  CLOUD_INFERENCE_KEYS: string[];
  CLOUD_INFERENCE_CONFIGS: Record<string, CloudConnectionConfig>;
}
export interface CloudConnectionConfig {
  /** Absent counts as true. */
  enable?: boolean;
  /** "bearer" when absent. */
  auth_type?: 'none' | 'bearer' | 'session';
  headers?: Record<string, string>;
  prefix_id?: string;
  /** Empty takes every model the connection offers. */
  model_ids?: string[];
  tags?: { name: string }[];
  connection_type?: 'local' | 'external';
}
export interface CloudConnection {
  url: string;
  key: string;
  config: CloudConnectionConfig;
}

const settings = tokenClient({
  base: INFERENCE_CLOUD_BASE,
  headers: JSON_BOTH_WAYS,
  explain: (failure) => toErrorMessage(failure, 'Server connection failed'),
});
const connections = tokenClient({
  base: INFERENCE_CLOUD_BASE,
  headers: JSON_BOTH_WAYS,
  explain: (failure) => `Tarnis connection: ${toErrorMessage(failure, NETWORK_PROBLEM_MESSAGE)}`,
});

export const getCloudConfig = (token = '') =>
  settings.get<CloudInferenceConfig>(token, path`/config`);

export const updateCloudConfig = (token: string, config: Partial<CloudInferenceConfig>) =>
  settings.post<CloudInferenceConfig>(token, path`/config/update`, config);

/** The models of one connection, or of all. */
export const getCloudModels = (token: string, index?: number) =>
  connections.get(token, typeof index === 'number' ? path`/models/${index}` : path`/models`);

/** Tries a connection: from the service, or `direct` from this browser. */
export async function verifyCloudConnection(
  token: string,
  { url, key, config }: Partial<CloudConnection>,
  direct = false,
): Promise<unknown> {
  // Thrown before any request: in the direct case an empty `base` would leave no provider to ask.
  if (!url) throw textKey('Cloud connection: URL is required');
  const always = { alwaysAuthorize: true };
  return direct
    ? connections.get(key ?? '', path`/models`, undefined, { ...always, base: url })
    : connections.post(token, path`/verify`, { url, key, config }, always);
}

/**
 * `message` is spread last, so `headers` or `base` in it would replace the ones set here, the
 * authorization included.
 */
const complete = (token: string, base: string, message: object) =>
  send('POST', path`/chat/completions`, {
    base,
    headers: { ...bearer(token), ...SEND_JSON },
    ...message,
  });

type StreamedAnswer = Promise<[Response, AbortController]>;

/** A streamed answer as it comes, whatever its status. Aborting ends the stream, or the wait for it. */
export async function generateChatCompletion(
  token: string,
  body: object,
  base = INFERENCE_RUNTIME_BASE,
  abort = new AbortController(),
): StreamedAnswer {
  // The pair exists only once the response has begun. To cancel the wait before that, pass in a
  // controller and keep hold of it.
  return [await complete(token, base, { body, signal: abort.signal }), abort];
}

/** The same with the session's cookie. */
export async function streamChatCompletion(
  token: string,
  body: object,
  base = INFERENCE_RUNTIME_BASE,
): StreamedAnswer {
  // Made here, this controller reaches the caller together with the response.
  const abort = new AbortController();
  const message = { body, signal: abort.signal, credentials: 'include' };
  return [await complete(token, base, message), abort];
}

/** One of: a task whose text arrives over the live connection, an error, a whole answer. */
export interface SubmittedCompletion {
  task_id?: string;
  error?: unknown;
  [field: string]: unknown;
}

export async function submitChatCompletion(
  token: string,
  body: object,
  base = INFERENCE_RUNTIME_BASE,
): Promise<SubmittedCompletion> {
  try {
    // The `await` is needed: a promise returned without it would reject outside this `try`, past
    // `asFailure`.
    return await readCompletion(await complete(token, base, { body, credentials: 'include' }));
  } catch (failure) {
    throw asFailure(failure);
  }
}

async function readCompletion(response: Response): Promise<SubmittedCompletion> {
  const type = response.headers.get('content-type') ?? '';
  // A body can be read only once, so it is taken as text, which then serves both the parsing and
  // the error messages.
  const text = await unlessLeaving(response.text());
  // Undefined marks text that is not JSON, since null, false and 0 are valid answers.
  const answer = parseJson(text, undefined);
  if (!response.ok) {
    // For bodies that are not JSON. An empty one with status 502 and no status text gives "HTTP
    // 502" to `toErrorMessage`.
    const words = { message: text || response.statusText || `HTTP ${response.status}` };
    throw refusal(answer, response.status, () => toErrorMessage(answer ?? words));
  }
  if (answer !== undefined) return answer as SubmittedCompletion;
  if (type.includes('text/event-stream'))
    throw textKey('Streaming response was returned before the realtime connection was ready.');
  // A short page such as "Please wait" becomes the error itself; an empty body without a type
  // gives "Unexpected response type: unknown".
  throw text || `Unexpected response type: ${type || 'unknown'}`;
}
