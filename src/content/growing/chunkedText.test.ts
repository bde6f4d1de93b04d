/*
 * Feeds growing and finished texts to `ChunkedText` and checks what the page relies on: cuts fall
 * between blocks, chunks that did not change stay the same objects, and nothing shown is taken
 * away. Several tests compare the chunks with what the lexer makes of the whole text at once. The
 * limits that decide whether a text is cut are checked directly through `shouldChunkMarkdown`.
 */
import { readFileSync } from 'node:fs';
import type { Token, Tokens } from 'marked';
import { describe, expect, test } from 'vitest';
import { ChunkedText, type MarkdownChunk } from '#content/growing/chunkedText.ts';
import { shouldChunkMarkdown } from '#content/growing/chunks.ts';
import { getMarkdownTokens } from '#content/lexer.ts';

const hardText = readFileSync(`${import.meta.dirname}/../fixtures/hard.txt`, 'utf8');
const longText = Array.from({ length: 12 }, (_, part) => `# Part ${part}\n\n${hardText}\n\n`).join(
  '',
);

const typesOf = (chunks: MarkdownChunk[]) =>
  chunks.flatMap(({ tokens }) => tokens.map(({ type }) => type)).filter((type) => type !== 'space');

describe('a growing text', () => {
  // The tests of this group share one instance, which has grown by 61 characters at a time before
  // the first of them runs. Their own reads then finish the text.
  const text = new ChunkedText('m');
  const seen: MarkdownChunk[][] = [];
  for (let end = 1; end < longText.length; end += 61)
    seen.push(text.read(longText.slice(0, end), { done: false }));

  test('is never cut inside a block', () => {
    const blocks = getMarkdownTokens(longText).map(({ type }) => type);
    expect(typesOf(text.read(longText))).toEqual(blocks.filter((type) => type !== 'space'));
  });

  test('leaves the chunks on the page as they are, to the end and past it', () => {
    // Compares by identity, since an equal copy would still make the page draw the chunk anew. The
    // last chunk of each step is left out because it may still grow.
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
    // The first 200 characters fit the room of 1000, so the text counts as read to its end, and
    // later reads of the growing text ignore the room. With `done: true` a jump by several chunks
    // would count as new and be limited again.
    const chunks = text.read(longText.repeat(4).slice(0, length), { done: false, room: 1000 });
    return chunks.reduce((sum, { tokens }) => sum + tokens.length, 0);
  });
  expect(steps).toEqual(steps.toSorted((one, other) => one - other));
  expect(text.isComplete).toBe(true);
});

test('a long table comes row by row, and a long list item by item', () => {
  const rows = Array.from({ length: 2000 }, (_, at) => `| ${at} | x |\n`).join('');
  const items = Array.from({ length: 2000 }, (_, at) => `- Item ${at}\n`).join('');
  for (const content of [`| a | b |\n|--|--|\n${rows}`, items]) {
    const text = new ChunkedText();
    const shown = [1000, 2000, Infinity].map((room) => {
      const { shownRows, rows, items } = text.read(content, { room })[0]
        .tokens[0] as Tokens.Generic;
      // A table keeps all its rows and tells in `shownRows` how many to show, while a list is
      // really shortened. The table has about 24,900 characters, so a room of 1000 gives 2000 ×
      // 1000 / 24,900, rounded up to 81 rows. With endless room `shownRows` is not set.
      return shownRows ?? (rows ?? items).length;
    });
    expect(shown[0]).toBeLessThan(200);
    expect(shown[1]).toBeGreaterThan(shown[0]);
    expect(shown[2]).toBe(2000);
  }
});

test('reasoning that changes above an answer leaves the answer alone', () => {
  const text = new ChunkedText();
  const answer = `\n${'An answer. '.repeat(30)}\n\nMore`;
  const thinking = (done: string) =>
    `<details type="reasoning" done="${done}">\nhm\n</details>${answer}`;
  // These 60 characters end within the first paragraph of the answer. "More" has not been seen
  // yet, so the next read may begin a second chunk with it.
  text.read(thinking('false').slice(0, 60), { done: false });
  const before = text.read(thinking('false'), { done: false });
  const after = text.read(thinking('true" duration="3'), { done: false });

  expect(before).toHaveLength(2);
  // The longer opening tag moves "More" along, and the chunk is found again by its content instead
  // of its position.
  expect(after[1]).toBe(before[1]);
  expect(after[0].content).toContain('duration');
});

// The cases stand on both sides of each limit: 5000 characters while growing and 20000 when done,
// or 16 formula signs when done, for which 8 are enough from 6000 characters on.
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

/** As the lexer reads the whole text: its blocks, without the blank lines between them. */
const blocksOf = (tokens: Token[]) =>
  tokens.filter(({ type }) => type !== 'space').map(({ type, raw }) => [type, raw.trimEnd()]);

const formula = String.raw`$\frac{x}{2}$`;
const many = (part: string) =>
  Array.from({ length: 120 }, (_, at) => part.replaceAll('N', `${at + 1}`));
/**
 * This comes to 2532 characters, a little under `CHUNK_MIN_SPAN`, so the construct after it starts
 * in a chunk that may not end yet.
 */
const prose = many('Words and words N.\n\n').join('');
test.each([
  ['a table', `| x | y |\n|---|---|\n${many(`| N | ${formula}，对吗 |\n`).join('')}`],
  ['a paragraph', `${many(`第 N 个是 ${formula}，`).join('')}\n所以\n`],
  ['a list in a list', many(`- 第 N 步 ${formula}\n    - 细节一\n    - 细节二\n`).join('')],
  ['a numbered list', many(`N. 第 N 步\n\n     因为 ${formula}\n\n`).join('')],
  ['a quote', many(`> 第 N 句 ${formula}\n>\n`).join('')],
  ['a folded block', `<details>\n${many(`第 N 句 ${formula}\n\n`).join('')}</details>\n`],
  ['code', `\`\`\`tex\n${many(`# ${formula}\n\n- N\n`).join('')}\`\`\`\n`],
  ['code between tildes', `~~~\n${many(`${formula}\n\n`).join('')}~~~\n`],
  ['a formula', `$$\n${many(String.raw`x_N &= \frac{x}{2} \\` + '\n\n').join('')}$$\n`],
])('%s that crosses the end of a chunk stays whole', (_, construct) => {
  const text = `${prose}${construct}\n# Then\n${prose}${construct}\n${prose}`;
  const chunks = new ChunkedText().read(text);
  expect(chunks.length).toBeGreaterThan(2);
  // Joined again, the chunks must give the text to the letter. The comparison of blocks below
  // ignores blank lines and would miss a lost one.
  expect(chunks.map(({ content }) => content).join('')).toBe(text);
  expect(blocksOf(chunks.flatMap(({ tokens }) => tokens))).toEqual(
    blocksOf(getMarkdownTokens(text)),
  );
});
