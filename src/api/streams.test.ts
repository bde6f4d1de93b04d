/*
 * Feeds hand-made response bodies to the stream readers, cut at chosen byte positions, and
 * collects what comes out. The cases cover text split inside a character or a delimiter, records
 * that are broken or carry extras, errors in mid-answer, and cancelling.
 */
import { expect, test, vi } from 'vitest';
import { createCloudTextStream, createLineStreamReader, iterateEventStream } from '#api/streams.ts';

/** The text as a response body, cut after every `size` bytes. */
function bodyOf(text: string, size = 1, onCancel = () => {}) {
  // Cutting bytes and not characters is the point: '分' takes three bytes in UTF-8, so with size 1
  // it arrives in three chunks.
  const bytes = new TextEncoder().encode(text);
  let position = 0;
  return new ReadableStream<Uint8Array<ArrayBuffer>>({
    pull(controller) {
      if (position >= bytes.length) return controller.close();
      // The start is read before `position` moves on: with size 2 the slices are 0 to 2, then 2 to
      // 4.
      controller.enqueue(bytes.slice(position, (position += size)));
    },
    cancel: onCancel,
  });
}

async function all<Item>(items: AsyncIterable<Item>) {
  const list: Item[] = [];
  for await (const item of items) list.push(item);
  return list;
}

const frame = (record: object) => `data: ${JSON.stringify(record)}\n\n`;
const delta = (content: string) => frame({ choices: [{ delta: { content } }] });

test.each([1, 2, 5, 1000])(
  'text survives chunks of %i bytes, and being dealt out',
  async (size) => {
    const pieces = ['分', '数的加法：', '½ + ⅓ = ⅚ 👩‍🏫', '。'];
    const text = pieces.map(delta).join('') + 'data: [DONE]\n\n';
    for (const split of [false, true]) {
      const chunks = await all(createCloudTextStream(bodyOf(text, size), split));
      expect(chunks.map(({ value }) => value).join('')).toBe(pieces.join(''));
      expect(chunks.at(-1)).toEqual({ done: true, value: '' });
      // Pieces of up to four characters pass whole, and longer ones are dealt out in ones to
      // threes. Spreading counts code points, so an emoji is not counted as two.
      if (split) expect(Math.max(...chunks.map(({ value }) => [...value].length))).toBeLessThan(5);
    }
  },
);

test('what comes along with a text does not swallow it, and nonsense does not end it', async () => {
  const record = { usage: { total_tokens: 7 }, selected_model_id: 'm2' };
  const text =
    'data: {broken\n\n' +
    frame({ choices: {} }) +
    frame({ ...record, choices: [{ delta: { content: '好' } }] });
  // The broken record gives no step, and the one whose `choices` is no array gives the first empty
  // one. The third record is split into model, usage and text, in that order.
  expect(await all(createCloudTextStream(bodyOf(text, 9), false))).toEqual([
    { done: false, value: '' },
    { done: false, value: '', selectedModelId: 'm2' },
    { done: false, value: '', usage: record.usage },
    { done: false, value: '好' },
    { done: true, value: '' },
  ]);
});

test('an error ends the answer and the connection', async () => {
  const onCancel = vi.fn();
  // The 99 frames behind the error keep the body unfinished; one that had already closed would
  // never call `onCancel`.
  const text = frame({ error: { message: 'Quota' } }) + delta('never read').repeat(99);
  expect(await all(createCloudTextStream(bodyOf(text, 50, onCancel), true))).toEqual([
    { done: true, value: '', error: { message: 'Quota' } },
  ]);
  expect(onCancel).toHaveBeenCalled();
});

test('events keep their names and join their lines', async () => {
  // The line with the leading colon is a comment, and the last event lacks its closing blank line,
  // so neither comes out.
  const text = ': hello\nevent: status\nid: 4\ndata: one\r\ndata: two\n\ndata: never closed';
  expect(await all(iterateEventStream(bodyOf(text)))).toEqual([
    { type: 'event', event: 'status', id: '4', data: 'one\ntwo' },
  ]);
  // The generator runs only when it is first read, so the missing body shows as a rejection.
  await expect(all(iterateEventStream(null))).rejects.toThrow('stream is unavailable');
});

test('lines end at their delimiter, wherever the chunks do', async () => {
  // Four semicolons are two delimiters with an empty line between them, while a single one belongs
  // to the text.
  const reader = createLineStreamReader(bodyOf('一;;;;二;三'), ';;');
  const lines = [];
  for (let line = await reader.read(); !line.done; line = await reader.read())
    lines.push(line.value);
  expect(lines).toEqual(['一', '', '二;三']);

  // The first chunk is 'a\nb\n', so 'b' is still waiting after one read, and cancelling must
  // discard it.
  const cancelled = createLineStreamReader(bodyOf('a\nb\nc\n', 4));
  await cancelled.read();
  await cancelled.cancel();
  expect(await cancelled.read()).toEqual({ done: true });
});
