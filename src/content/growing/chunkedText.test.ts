import { readFileSync } from 'node:fs';
import { describe, expect, test } from 'vitest';
import { ChunkedText, type MarkdownChunk } from '#content/growing/chunkedText.ts';
import { findChunkEnd, shouldChunkMarkdown, splitMarkdownChunks } from '#content/growing/chunks.ts';
import { getMarkdownTokens } from '#content/lexer.ts';

const hardText = readFileSync(`${import.meta.dirname}/../fixtures/hard.txt`, 'utf8');
const longText = Array.from({ length: 12 }, (_, part) => `# Part ${part}\n\n${hardText}\n\n`).join(
  '',
);

const typesOf = (chunks: MarkdownChunk[]) =>
  chunks.flatMap(({ tokens }) => tokens.map(({ type }) => type)).filter((type) => type !== 'space');

describe('a growing text', () => {
  const text = new ChunkedText('m');
  const seen: MarkdownChunk[][] = [];
  for (let end = 1; end < longText.length; end += 61)
    seen.push(text.read(longText.slice(0, end), { done: false }));

  test('is never cut inside a block', () => {
    const blocks = getMarkdownTokens(longText).map(({ type }) => type);
    expect(typesOf(text.read(longText))).toEqual(blocks.filter((type) => type !== 'space'));
  });

  test('leaves the chunks on the page as they are, to the end and past it', () => {
    const moved = seen.filter((chunks, step) =>
      seen[step - 1]?.slice(0, -1).some((chunk, index) => chunks[index] !== chunk),
    );
    expect(moved).toEqual([]);
    const last = seen.at(-1)!;
    expect(text.read(longText).slice(0, last.length - 1)).toEqual(last.slice(0, -1));
  });

  test('numbers its headings over all chunks', () => {
    const chunks = text.read(longText);
    expect(chunks.length).toBeGreaterThan(4);
    expect(chunks.at(-1)!.headingsBefore).toBeGreaterThan(20);
  });
});

test('a text on the page never shrinks, however much of it comes at once', () => {
  const text = new ChunkedText();
  const steps = [200, 4000, 30_000, 60_000].map((length) => {
    const chunks = text.read(longText.repeat(4).slice(0, length), { done: false, room: 1000 });
    return chunks.reduce((sum, { tokens }) => sum + tokens.length, 0);
  });
  expect(steps).toEqual(steps.toSorted((one, other) => one - other));
  expect(text.isComplete).toBe(true);
});

test('reasoning that changes above an answer leaves the answer alone', () => {
  const text = new ChunkedText();
  const answer = `\n${'An answer. '.repeat(30)}\n\nMore`;
  const thinking = (done: string) =>
    `<details type="reasoning" done="${done}">\nhm\n</details>${answer}`;
  text.read(thinking('false').slice(0, 60), { done: false });
  const before = text.read(thinking('false'), { done: false });
  const after = text.read(thinking('true" duration="3'), { done: false });

  expect(before).toHaveLength(2);
  expect(after[1]).toBe(before[1]);
  expect(after[0].content).toContain('duration');
});

test.each([
  ['short', 'a'.repeat(4999), false, false],
  ['long and growing', 'a'.repeat(5000), false, true],
  ['long and complete', 'a'.repeat(19999), true, false],
  ['very long', 'a'.repeat(20000), true, true],
  ['full of formulas', String.raw`\frac `.repeat(16), true, true],
  ['with some formulas', 'a'.repeat(6000) + String.raw`\sum `.repeat(7), true, false],
  ['long with some formulas', 'a'.repeat(6000) + String.raw`\sum `.repeat(8), true, true],
])('a text that is %s', (_, text, done, isCut) => {
  expect(shouldChunkMarkdown(text, done)).toBe(isCut);
});

const prose = 'Words and words.\n\n'.repeat(400);
test.each([
  ['code', '```js\n' + 'let a = "b";\n\n# no heading\n'.repeat(300) + '```\n'],
  ['code between tildes', '~~~\n' + 'line\n\n'.repeat(900) + '~~~\n'],
  ['a formula', '$$\n' + 'a &= b \\\\\n\n'.repeat(500) + '$$\n'],
  ['a folded block', '<details>\n' + 'text\n\n'.repeat(900) + '</details>\n'],
])('%s that crosses the end of a chunk stays whole', (_, construct) => {
  const start = prose.slice(0, 18 * 160);
  const end = findChunkEnd(start + construct + prose, 0, 3500);
  expect(end).toBeGreaterThanOrEqual((start + construct).trimEnd().length);
});

test('ranges cover the text without gaps', () => {
  const ranges = splitMarkdownChunks(longText);
  expect(ranges.map(([start, end]) => longText.slice(start, end)).join('')).toBe(longText);
});
