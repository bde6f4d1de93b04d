/*
 * Feeds texts to `GrowingTokens` piece by piece and holds the result against a single reading of
 * the same text. Besides equal content, the tests check identity: settled blocks, table rows and
 * list items must be the very objects of earlier reads. They also check that a half-written sign
 * never shows as text.
 */
import { readFileSync } from 'node:fs';
import type { Token, Tokens } from 'marked';
import { expect, test } from 'vitest';
import { GrowingTokens } from '#content/growing/growingTokens.ts';
import { getMarkdownTokens } from '#content/lexer.ts';
import { extractMarkedTokenText } from '#content/tokenText.ts';

const hardText = readFileSync(`${import.meta.dirname}/../fixtures/hard.txt`, 'utf8');

test('a text that grows reads like one that was there at once', () => {
  // The address comes after blocks that have long settled, so reading it must make the reader
  // start again and turn the early words into a link.
  const text = `Late [addresses][late] count.\n\n${hardText}\n[late]: https://example.com "Late"\n\nEnd`;
  const growing = new GrowingTokens();
  for (let end = 0; end < text.length; end += 7) growing.read(text.slice(0, end), false);

  expect(JSON.stringify(growing.read(text))).toBe(JSON.stringify(getMarkdownTokens(text)));
});

/** What a reader sees of the blocks, blanks aside. */
function visibleText(token: Token): string {
  const { items, header, rows, tokens } = token as Tokens.Generic;
  const inner: Token[] | undefined = items ?? (rows && [header, ...rows].flat()) ?? tokens;
  return (inner ? inner.map(visibleText).join('') : extractMarkedTokenText(token)).replace(
    /\s/g,
    '',
  );
}

const shown = (text: string, done: boolean) =>
  new GrowingTokens().read(text, done).map(visibleText).join('');

test('words that arrive one by one never flash up as signs', () => {
  const whole = shown(hardText, true);
  const flashes: string[] = [];
  for (let end = 1; end < hardText.length; end++) {
    const part = shown(hardText.slice(0, end), false);
    // What a part shows must be a beginning of what the whole shows. Each part gets a new reader,
    // so no earlier read can help.
    if (!whole.startsWith(part))
      flashes.push(`${hardText.slice(0, end).slice(-20)} → ${part.slice(-30)}`);
  }
  expect(flashes).toEqual([]);
});

test('a table costs its newest rows alone, and reads the same', () => {
  // The bars inside the formula must not be taken for cell borders.
  const row = (at: number) => `| ${at} | $|x_{${at}}|$ | **a** |\n`;
  const text = `| a | b | c |\n|:--|---|--:|\n${Array.from({ length: 60 }, (_, at) => row(at)).join('')}\nEnd\n`;
  const growing = new GrowingTokens();
  const rowsAt = (end: number) => (growing.read(text.slice(0, end), false)[0] as Tokens.Table).rows;
  // The head takes 28 characters and each early row 26, so 200 characters hold six full rows and
  // the first one has settled.
  const [first] = rowsAt(200);
  for (let end = 201; end < text.length; end += 3) {
    expect(rowsAt(end)[0]).toBe(first);
    expect(JSON.stringify(growing.tokens[0])).toBe(
      JSON.stringify(new GrowingTokens().read(text.slice(0, end), false)[0]),
    );
  }
  expect(JSON.stringify(growing.read(text))).toBe(JSON.stringify(getMarkdownTokens(text)));
});

test('settled blocks keep their tokens', () => {
  const growing = new GrowingTokens();
  const [first] = growing.read('One $x$.\n\nTwo', false);
  const later = growing.read('One $x$.\n\nTwo words.\n\n- a\n- b', false);
  expect(later[0]).toBe(first);

  const items = (tokens: typeof later) => (tokens.at(-1) as { items: unknown[] }).items;
  const [item] = items(later);
  // The list has grown and is a new token, but its unchanged first item is carried over, even by
  // the final read.
  expect(items(growing.read('One $x$.\n\nTwo words.\n\n- a\n- b\n- c', true))[0]).toBe(item);
});
