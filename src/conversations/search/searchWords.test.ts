/*
 * Checks what a half-typed query may become, by comparing the whole query after each suggestion is
 * taken, so the words before the last one are covered too.
 */
import { expect, test } from 'vitest';
import type { ChatFolder } from '#api/chatFolders.ts';
import { suggestWords, takeWord } from '#conversations/search/searchWords.ts';

/**
 * One id begins with the other: "tag:Math" is complete for the first and still leads on to the
 * second.
 */
const tags = [
  { id: 'math', name: 'Math' },
  { id: 'math_olympiad', name: 'Math Olympiad' },
];
const folders = [{ name: 'My Notes' }] as ChatFolder[];

test.each([
  ['', ['tag:', 'folder:', 'pinned:', 'shared:', 'archived:']],
  ['algebra t', ['algebra tag:']],
  ['algebra', []],
  ['tag:', ['tag:math ', 'tag:math_olympiad ', 'tag:none ']],
  ['tag:Math', ['tag:math_olympiad ']],
  ['tag：math_o', ['tag:math_olympiad ']],
  ['x folder:my n', []],
  ['x folder:m', ['x folder:my_notes ']],
  ['pinned:t', ['pinned:true ']],
  ['pinned:true', []],
  ['other:', []],
])('"%s" goes on as %j', (query, expected) => {
  const { rows } = suggestWords(query, tags, folders);
  expect(rows.map((row) => takeWord(query, row))).toEqual(expected);
});
