/*
 * Turns invented provider chunks into a message and checks its content and the error it ends with.
 * `read` passes the chunks through `readAnswer` and applies each piece in turn, so a failure
 * leaves behind what had come before it. The tests vary the deltas, the marks for thoughts and the
 * way the stream ends.
 */
import { expect, test } from 'vitest';
import { type AnswerPiece, applyPiece } from './answers/pieces.ts';
import { readAnswer, thoughtTags } from './answers/providerAnswer.ts';

/**
 * Doesn't escape its text, so callers write &lt; themselves.
 */
const thought = (text: string) => `<details type="reasoning" done="true">\n${text}\n</details>\n\n`;
const stop = { choices: [{ finish_reason: 'stop' }] };

async function read(
  deltas: object[],
  { tags = null as unknown, end = [stop] as object[], goesOn = false } = {},
) {
  async function* chunks() {
    for (const delta of deltas) yield { choices: [{ delta }] };
    yield* end;
  }
  const message = { content: '' };
  const say = (_chinese: string, english: string) => english;
  const pieces: AsyncIterable<AnswerPiece> = readAnswer(chunks(), thoughtTags(tags), say, goesOn);
  // Catches what is thrown while the pieces are read, so that the error can be compared together
  // with the partial content.
  const error = await (async () => {
    for await (const piece of pieces) applyPiece(message, piece);
  })().catch(({ message }) => message);
  return { ...message, ...(error && { error }) };
}

/**
 * One delta for each character, which spreads '<think>' over seven of them.
 */
const pieces = (text: string) => Array.from(text, (content) => ({ content }));

test.each([
  ['marks cut anywhere', pieces('<think>\na < b</think>\n\nYes'), `${thought('\na &lt; b')}Yes`],
  ['a field of its own', [{ reasoning: 'Hm' }, { content: 'Yes' }], `${thought('Hm')}Yes`],
  ['marks that the answer explains', pieces('In HTML, <think> is'), 'In HTML, <think> is'],
  [
    'parts',
    [
      {
        content: [
          { type: 'thinking', thinking: [{ text: 'Hm' }] },
          { type: 'text', text: 'Yes' },
        ],
      },
    ],
    `${thought('Hm')}Yes`,
  ],
])('thoughts and answer are told apart: %s', async (_kind, deltas, content) => {
  // How many line breaks precede the answer doesn't matter here, so they are evened out to two.
  expect((await read(deltas)).content.replace(/\n+Yes/, '\n\nYes')).toBe(content);
});

test('the marks are those that the model is set to', async () => {
  const deltas = pieces('[a]Hm[/a]Yes');
  expect((await read(deltas, { tags: ['[a]', '[/a]'] })).content).toBe(`${thought('Hm')}Yes`);
  // With false, no marks count and '<think>' stays as text.
  expect((await read(pieces('<think>Yes'), { tags: false })).content).toBe('<think>Yes');
});

test('a call for a tool alone says what the model wants', async () => {
  // Both fragments carry index 0, so their arguments are joined into one call.
  const call = (fields: object) => ({ tool_calls: [{ index: 0, function: fields }] });
  const { content } = await read([
    call({ name: 'weather', arguments: '{"city":' }),
    call({ arguments: '"Hangzhou"}' }),
  ]);
  expect(content).toContain('arguments="{&quot;city&quot;:&quot;Hangzhou&quot;}"');
  expect(content).toContain('The model wants to use `weather`');
});

// An empty list of endings means that the stream stops without a finish_reason. A thought left
// open is closed all the same.
test.each([
  ['nothing came', [], [stop], { content: '', error: 'The answer is empty.' }],
  ['it broke off', pieces('Ye'), [], { content: 'Ye', error: 'The answer broke off.' }],
  [
    'it broke off in a thought',
    pieces('<think>Hm'),
    [{ error: 'Overloaded' }],
    { content: thought('Hm'), error: 'Overloaded' },
  ],
])('an answer is not taken for whole when %s', async (_why, deltas, end, expected) => {
  expect(await read(deltas, { end })).toEqual(expected);
});

test('an answer that is to go on may be complete', async () => {
  // This is the empty stream that counts as an error above.
  expect(await read([], { goesOn: true })).toEqual({ content: '' });
});
