import { EventSourceParserStream } from 'eventsource-parser/stream';
import { isRecord, type Json, textOf } from '../base/http.ts';
import type { Platform } from '../platform.ts';
import { pictureFor } from './attachments.ts';
import type { AnswerPiece } from './pieces.ts';
import type { Question } from './question.ts';

const LIST_TIMEOUT = 8000;
const LIST_AGE = 5 * 60_000;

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

type Lists = Map<string, { models: ProviderModel[]; at: number }>;
const lists = new WeakMap<Platform, Lists>();

export function connectionsOf({ settings, vault }: Platform): Connection[] {
  const cloud = settings.read('cloud');
  return cloud.CLOUD_INFERENCE_URLS.map((url, index) => ({
    url,
    key: vault.open(cloud.CLOUD_INFERENCE_KEYS[index] ?? ''),
    config: cloud.CLOUD_INFERENCE_CONFIGS[index] ?? cloud.CLOUD_INFERENCE_CONFIGS[url] ?? {},
  }));
}

/** The models of all connections in use; one that can't be reached only misses in the list. */
export async function providerModels(platform: Platform, refresh = false) {
  if (!platform.settings.read('cloud').ENABLE_CLOUD_INFERENCE) return [];
  const active = connectionsOf(platform).filter(({ config }) => config.enable !== false);
  const found = await Promise.all(
    active.map(async (connection) => {
      const models = await remembered(platform, connection, refresh).catch(() => []);
      return models.map((model) => describe(connection, model));
    }),
  );
  return found.flat();
}

async function remembered(platform: Platform, connection: Connection, refresh: boolean) {
  const known: Lists = lists.get(platform) ?? new Map();
  lists.set(platform, known);
  const name = JSON.stringify(connection);
  const list = known.get(name);
  if (list && !refresh && Date.now() - list.at < LIST_AGE) return list.models;
  const models = await listModels(connection);
  known.set(name, { models, at: Date.now() });
  return models;
}

/** What a connection offers: the chosen ids, or everything it lists itself. */
export async function listModels({ url, key, config }: Connection): Promise<ProviderModel[]> {
  const chosen = Array.isArray(config.model_ids)
    ? config.model_ids.map(String).filter(Boolean)
    : [];
  if (chosen.length) return chosen.map((id) => ({ id, name: id }));

  const response = await fetch(`${url}/models`, {
    headers: headersFor({ url, key, config }),
    signal: AbortSignal.timeout(LIST_TIMEOUT),
  });
  if (!response.ok) throw new Error(`${response.status} ${await reasonOf(response)}`);
  const answer: unknown = await response.json();
  const list = isRecord(answer) ? (answer.data ?? answer.models) : answer;
  if (!Array.isArray(list)) throw new Error('This address does not list any models.');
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
  if (!platform.settings.read('cloud').ENABLE_CLOUD_INFERENCE) return null;
  for (const connection of connectionsOf(platform)) {
    if (connection.config.enable === false) continue;
    const models = await remembered(platform, connection, false).catch(() => []);
    const model = models.find((offered) => publicId(connection, offered.id) === id);
    if (model) return { connection, model: model.id };
  }
  return null;
}

/** Passes a question on and hands back the answer while it is written. */
export async function* askProvider(
  platform: Platform,
  question: Question,
  { connection, model }: { connection: Connection; model: string },
  { system, params }: { system: string; params: Json },
  signal: AbortSignal,
): AsyncGenerator<AnswerPiece> {
  const response = await fetch(`${connection.url}/chat/completions`, {
    method: 'POST',
    headers: headersFor(connection, question.token),
    body: JSON.stringify({
      ...upstreamParams(params),
      model,
      stream: true,
      ...(question.body.stream_options ? { stream_options: question.body.stream_options } : {}),
      messages: [
        ...(system ? [{ role: 'system', content: system }] : []),
        ...question.messages.map(({ role, content, images }) => ({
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
  if (!response.ok || !response.body) {
    throw new Error(`${response.status} ${await reasonOf(response)}`);
  }
  if (!response.headers.get('content-type')?.includes('event-stream')) {
    yield* readChunk(await response.json());
    return;
  }

  const events = response.body
    .pipeThrough(new TextDecoderStream())
    .pipeThrough(new EventSourceParserStream());
  let thinking = false;
  for await (const { data } of events) {
    if (data.startsWith('[DONE]')) break;
    const chunk: unknown = JSON.parse(data);
    const thought = thoughtIn(chunk);
    if (thought) {
      yield (thinking ? '' : '<details type="reasoning" done="true">\n') + escapeHtml(thought);
      thinking = true;
    } else if (thinking && textIn(chunk)) {
      yield '\n</details>\n\n';
      thinking = false;
    }
    yield* readChunk(chunk);
  }
  if (thinking) yield '\n</details>\n\n';
}

function* readChunk(chunk: unknown): Iterable<AnswerPiece> {
  if (!isRecord(chunk)) return;
  if (chunk.error)
    throw new Error(isRecord(chunk.error) ? textOf(chunk.error.message) : String(chunk.error));
  const text = textIn(chunk);
  if (text) yield text;
  if (chunk.usage) yield { type: 'chat:completion', data: { usage: chunk.usage } };
}

/** What a piece of an answer holds, be it a step of a stream or the whole of it. */
function messageIn(chunk: unknown): Json {
  const choice = isRecord(chunk) && Array.isArray(chunk.choices) ? chunk.choices[0] : null;
  const message = isRecord(choice) ? (choice.delta ?? choice.message) : null;
  return isRecord(message) ? message : {};
}

const textIn = (chunk: unknown) => textOf(messageIn(chunk).content);

const thoughtIn = (chunk: unknown) =>
  textOf(messageIn(chunk).reasoning_content) || textOf(messageIn(chunk).reasoning);

const escapeHtml = (text: string) =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');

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
