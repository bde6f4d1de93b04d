import { setTimeout as pause } from 'node:timers/promises';
import { EventSourceParserStream } from 'eventsource-parser/stream';
import { isRecord, type Json, textOf } from '../base/http.ts';
import type { Platform } from '../platform.ts';
import { pictureFor } from './attachments.ts';
import type { AnswerPiece } from './pieces.ts';
import { readAnswer, thoughtTags } from './providerAnswer.ts';
import type { Message, Question } from './question.ts';

const LIST_TIMEOUT = 8000;
const LIST_AGE = 5 * 60_000;
const RETRY_AGE = 60_000;
/** Nobody waits longer for a list than this; it is there for the next one who asks. */
const PATIENCE = 2500;

/** One connection to a model service, as an administrator set it up. */
export interface Connection {
  url: string;
  key: string;
  config: Json;
}

interface ProviderModel extends Json {
  id: string;
  name: string;
}

/** What a connection offered when it last answered. */
interface List {
  models: ProviderModel[];
  /** When it is time to ask again. */
  until: number;
  asking?: Promise<void>;
}
const lists = new WeakMap<Platform, Map<string, List>>();

export function connectionsOf({ settings, vault }: Platform): Connection[] {
  const cloud = settings.read('cloud');
  return cloud.CLOUD_INFERENCE_URLS.map((url, index) => ({
    url,
    key: vault.open(cloud.CLOUD_INFERENCE_KEYS[index] ?? ''),
    config: changeHeaders(
      cloud.CLOUD_INFERENCE_CONFIGS[index] ?? cloud.CLOUD_INFERENCE_CONFIGS[url] ?? {},
      // Those of earlier releases were never sealed.
      (value) => vault.open(value) || value,
    ),
  }));
}

/** Headers may hold secrets, as the key does. */
export function changeHeaders(config: Json, change: (value: string) => string): Json {
  if (!isRecord(config.headers)) return config;
  const headers = Object.entries(config.headers).map(([name, value]) => [
    name,
    change(String(value)),
  ]);
  return { ...config, headers: Object.fromEntries(headers) };
}

/** The models of all connections in use; one that never answered only misses in the list. */
export async function providerModels(platform: Platform, refresh = false) {
  const found = await Promise.all(
    activeConnections(platform).map(async (connection) => {
      const models = await offersOf(platform, connection, refresh);
      return models.map((model) => describe(connection, model));
    }),
  );
  const offered = found.flat();
  makeRoom(platform, new Set(offered.map(({ id }) => id)));
  return offered;
}

const activeConnections = (platform: Platform) =>
  platform.settings.read('cloud').ENABLE_CLOUD_INFERENCE
    ? connectionsOf(platform).filter(({ config }) => config.enable !== false)
    : [];

/**
 * The models of one connection. Its last good list serves while it is asked anew, and after a failure nobody
 * but who wants a fresh list waits for it again.
 */
export async function offersOf(platform: Platform, connection: Connection, refresh = false) {
  const known = lists.get(platform) ?? new Map<string, List>();
  lists.set(platform, known);
  const name = JSON.stringify(connection);
  const list: List = known.get(name) ?? { models: [], until: 0 };
  known.set(name, list);

  const isNew = !list.until;
  if (refresh || list.until < Date.now()) {
    list.asking ??= listModels(connection)
      .then(
        (models) => void Object.assign(list, { models, until: Date.now() + LIST_AGE }),
        () => void (list.until = Date.now() + RETRY_AGE),
      )
      .finally(() => delete list.asking);
  }
  if (list.asking && (refresh || isNew)) {
    await Promise.race([list.asking, pause(PATIENCE, undefined, { ref: false })]);
  }
  return list.models;
}

/**
 * A provider's model is what everybody takes it for. A model that somebody had built under its id goes on
 * under an id of its own; administrators may describe the provider's.
 */
function makeRoom({ models, people, store }: Platform, ids: Set<string>) {
  for (const built of models.all().filter((model) => model.base_model_id && ids.has(model.id))) {
    if (people.get(built.owner)?.role === 'admin') continue;
    let number = 2;
    while (models.get(`${built.id}-${number}`) || ids.has(`${built.id}-${number}`)) number += 1;
    store.together(() => {
      models.delete(built.id);
      models.put({ ...built, id: `${built.id}-${number}` });
    });
  }
}

const CLOSED = ['ECONNRESET', 'EPIPE', 'UND_ERR_SOCKET'];

/** The line of an earlier call may have been closed just as it was taken again. Then a new one serves. */
async function callProvider(url: string, request: RequestInit): Promise<Response> {
  try {
    return await fetch(url, request);
  } catch (error) {
    const { cause } = error as { cause?: { code?: string } };
    if (!CLOSED.includes(cause?.code ?? '')) throw error;
    return fetch(url, request);
  }
}

/**
 * What a connection offers: the chosen ids, or everything it lists itself. Where something else answers, such
 * as a page, it fails with a `SyntaxError`.
 */
export async function listModels({ url, key, config }: Connection): Promise<ProviderModel[]> {
  const chosen = Array.isArray(config.model_ids)
    ? config.model_ids.map(String).filter(Boolean)
    : [];
  if (chosen.length) return chosen.map((id) => ({ id, name: id }));

  const response = await callProvider(`${url}/models`, {
    headers: headersFor({ url, key, config }),
    signal: AbortSignal.timeout(LIST_TIMEOUT),
  });
  if (!response.ok) throw new Error(`${response.status} ${await reasonOf(response)}`);
  const answer: unknown = await response.json();
  const list = isRecord(answer) ? (answer.data ?? answer.models) : answer;
  if (!Array.isArray(list)) throw new SyntaxError('This address does not list any models.');
  return list
    .filter(isRecord)
    .map((model) => ({ id: textOf(model.id), name: textOf(model.name) || textOf(model.id) }))
    .filter(({ id }) => id);
}

const publicId = ({ config }: Connection, id: string) =>
  textOf(config.prefix_id) ? `${config.prefix_id}.${id}` : id;

const describe = (connection: Connection, { id, name }: ProviderModel) => ({
  id: publicId(connection, id),
  name,
  object: 'model',
  owned_by: URL.parse(connection.url)?.hostname ?? '',
  connection_type: textOf(connection.config.connection_type) || 'external',
  tags: connection.config.tags ?? [],
});

/** The connection behind a model id, with the id that the provider knows. */
export async function findProvider(platform: Platform, id: string) {
  const found = await Promise.all(
    activeConnections(platform).map(async (connection) => {
      const models = await offersOf(platform, connection);
      const model = models.find((offered) => publicId(connection, offered.id) === id);
      return model && { connection, model: model.id };
    }),
  );
  return found.find((provider) => provider !== undefined);
}

/** What providers answer to more than their model can read. */
const TOO_MUCH = [400, 413, 422];
/** What a picture weighs, in characters. */
const PICTURE = 2000;

/** What was said last, about half of it all, from a question on. The question itself is always there. */
function latestHalf(messages: Message[]) {
  const sizeOf = ({ content, images }: Message) => content.length + images.length * PICTURE;
  let room = messages.reduce((sum, message) => sum + sizeOf(message), 0) / 2;
  const first = messages.findLastIndex((message) => (room -= sizeOf(message)) < 0) + 1;
  const isQuestion = ({ role }: Message) => role === 'user';
  const last = messages.findLastIndex(isQuestion);
  const start = messages.findIndex(
    (message, at) => at >= Math.min(first, last) && isQuestion(message),
  );
  return messages.filter(({ role }, at) => at >= start || role === 'system');
}

/**
 * Passes a question on and hands back the answer while it is written. A chat that has grown too long for the model goes
 * on with its latest part.
 */
export async function* askProvider(
  platform: Platform,
  question: Question,
  { connection, model }: { connection: Connection; model: string },
  { system, params }: { system: string; params: Json },
  signal: AbortSignal,
): AsyncGenerator<AnswerPiece> {
  const send = (messages: Message[]) =>
    callProvider(`${connection.url}/chat/completions`, {
      method: 'POST',
      headers: headersFor(connection, question.token),
      body: JSON.stringify({
        ...upstreamParams(params),
        model,
        stream: true,
        ...(question.body.stream_options ? { stream_options: question.body.stream_options } : {}),
        messages: [
          ...(system ? [{ role: 'system', content: system }] : []),
          ...messages.map(({ role, content, images }) => ({
            role,
            content: images.length
              ? [
                  { type: 'text', text: content },
                  ...images.map((image) => ({
                    type: 'image_url',
                    image_url: { url: pictureFor(platform, question, image) },
                  })),
                ]
              : content,
          })),
        ],
      }),
      signal,
    });
  let { messages } = question;
  let response = await send(messages);
  while (TOO_MUCH.includes(response.status)) {
    const latest = latestHalf(messages);
    if (latest.length === messages.length) break;
    await response.body?.cancel();
    messages = latest;
    response = await send(messages);
  }
  if (!response.ok) {
    throw new Error(`${response.status} ${await reasonOf(response)}`);
  }
  if (messages.length < question.messages.length) {
    const description = question.say(
      '模型读不下整段对话，只读了最近的部分',
      'The model could not read the whole chat, only its latest part',
    );
    yield { type: 'status', data: { action: 'partly_read', description, done: true } };
  }
  const tags = thoughtTags(params.reasoning_tags);
  // An answer that is to go on may be complete.
  const mayBeEmpty = question.messages.at(-1)?.role === 'assistant';
  yield* readAnswer(chunksOf(response), tags, question.say, mayBeEmpty);
}

/** The steps of an answer, be it streamed or whole. */
async function* chunksOf(response: Response): AsyncGenerator<unknown> {
  const end = { choices: [{ finish_reason: 'stop' }] };
  if (!response.headers.get('content-type')?.includes('event-stream')) {
    yield await response.json();
    yield end;
    return;
  }
  const events = response
    .body!.pipeThrough(new TextDecoderStream())
    .pipeThrough(new EventSourceParserStream());
  for await (const { data } of events) {
    if (data.startsWith('[DONE]')) yield end;
    // Some services keep the connection warm with empty events.
    else if (data.trim()) yield JSON.parse(data);
  }
}

function headersFor({ key, config }: Connection, sessionToken = '') {
  const credentials = { none: '', session: sessionToken }[textOf(config.auth_type)] ?? key;
  return {
    'Content-Type': 'application/json',
    ...(credentials && { Authorization: `Bearer ${credentials}` }),
    ...(isRecord(config.headers) && (config.headers as Record<string, string>)),
  };
}

/** The parameters that a provider understands, under the names that it knows. */
function upstreamParams(all: Json) {
  const {
    stream_response: _stream,
    stream_delta_chunk_size: _size,
    function_calling: _calling,
    reasoning_tags: _tags,
    system: _system,
    custom_params,
    logit_bias,
    ...params
  } = all;
  const biases = textOf(logit_bias)
    .split(',')
    .map((pair) => pair.split(':').map((part) => part.trim()))
    .filter(([token, bias]) => token && bias)
    .map(([token, bias]) => [token, Math.max(-100, Math.min(100, Number(bias)))]);
  const set = Object.entries(params).filter(([, value]) => value !== null && value !== '');
  return {
    ...Object.fromEntries(set),
    ...(biases.length && { logit_bias: Object.fromEntries(biases) }),
    ...(isRecord(custom_params) && custom_params),
  };
}

async function reasonOf(response: Response) {
  const text = await response.text().catch(() => '');
  try {
    const { error, detail, message } = JSON.parse(text);
    return String(error?.message ?? error ?? detail ?? message ?? '').slice(0, 300);
  } catch {
    return response.statusText;
  }
}
