import { EventSourceParserStream } from 'eventsource-parser/stream';
import { unlessLeaving } from '#base/leavingPage.ts';
import { asRecord, isRecord, parseJson } from '#base/records.ts';

type Body = Response['body'];

/** Decodes across chunks, so that a character cut in two comes out whole. */
function decode(body: Body): ReadableStream<string> {
  if (!body) throw new Error('The response stream is unavailable.');
  return body.pipeThrough(new TextDecoderStream() as ReadableWritablePair<string, Uint8Array>);
}

export interface EventStreamMessage {
  type: 'event';
  id?: string;
  event?: string;
  data: string;
}

/** The server-sent events of a response, as they arrive. Whoever stops reading cancels the rest. */
export async function* iterateEventStream(body: Body): AsyncGenerator<EventStreamMessage, void> {
  const reader = decode(body).pipeThrough(new EventSourceParserStream()).getReader();
  try {
    for (;;) {
      const { done, value } = await unlessLeaving(reader.read());
      if (done) return;
      yield { type: 'event', ...value };
    }
  } finally {
    await reader.cancel().catch(() => {});
    reader.releaseLock();
  }
}

/** Reads a response line by line, for streams whose lines the caller understands itself. */
export function createLineStreamReader(body: Body, delimiter = '\n') {
  if (!delimiter) throw new Error('The stream delimiter cannot be empty.');
  const reader = decode(body).getReader();
  let rest = '';
  let lines: string[] = [];
  let finished = false;

  async function fill() {
    const { done, value = '' } = await unlessLeaving(reader.read());
    if (finished) return;
    lines = (rest + value).split(delimiter);
    rest = done ? '' : lines.pop()!;
    if (done && lines.at(-1) === '') lines.pop();
    finished = done;
  }

  return {
    async read(): Promise<{ done: false; value: string } | { done: true; value?: undefined }> {
      while (!lines.length && !finished) await fill();
      const value = lines.shift();
      return value === undefined ? { done: true } : { done: false, value };
    },
    async cancel(reason?: unknown) {
      if (finished) return;
      finished = true;
      lines = [];
      await reader.cancel(reason);
    },
    releaseLock: () => reader.releaseLock(),
  };
}

/** One step of a streamed answer: a piece of text, or one thing about the answer. */
export interface CloudTextChunk {
  /** True on the last one. */
  done: boolean;
  value: string;
  error?: unknown;
  sources?: unknown;
  selectedModelId?: string;
  usage?: unknown;
}

async function* readCompletion(body: Body): AsyncGenerator<CloudTextChunk, void> {
  for await (const { data } of iterateEventStream(body)) {
    if (data.startsWith('[DONE]')) break;
    const record = parseJson(data, null);
    if (!isRecord(record)) continue;
    const { error, sources, selected_model_id: selectedModelId, usage, choices } = record;
    if (error) return yield { done: true, value: '', error };
    if (sources) yield { done: false, value: '', sources };
    if (selectedModelId) yield { done: false, value: '', selectedModelId: String(selectedModelId) };
    if (usage) yield { done: false, value: '', usage };
    const choice = asRecord(Array.isArray(choices) ? choices[0] : null);
    yield { done: false, value: String(asRecord(choice.delta).content ?? '') };
  }
  yield { done: true, value: '' };
}

const pause = (milliseconds: number) => new Promise((done) => setTimeout(done, milliseconds));

/** Deals long pieces out in small ones, so that the text seems to be written. */
async function* smooth(
  chunks: AsyncIterable<CloudTextChunk>,
): AsyncGenerator<CloudTextChunk, void> {
  for await (const chunk of chunks) {
    const characters = [...chunk.value];
    if (characters.length < 5) {
      yield chunk;
      continue;
    }
    while (characters.length) {
      const length = 1 + Math.floor(Math.random() * 3);
      yield { done: false, value: characters.splice(0, length).join('') };
      if (!globalThis.document?.hidden) await pause(5);
    }
  }
}

/** The body of a streamed completion, step by step. It always ends with a step that is done. */
export function createCloudTextStream(
  body: Body,
  splitLargeChunks: boolean,
): AsyncGenerator<CloudTextChunk, void> {
  const chunks = readCompletion(body);
  return splitLargeChunks ? smooth(chunks) : chunks;
}
