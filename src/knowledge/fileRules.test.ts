/*
 * Checks how a preview is chosen, where a file lies and how long text is cut, mostly with one
 * table row per case.
 */
import { expect, test } from 'vitest';
import { fileLocation, previewKind, textParts } from '#knowledge/fileRules.ts';

const file = { type: 'file', id: 'f1' };

// Names are lowercased, so Notes.PDF fits, while a bare pdf lacks the dot. Code can be shown
// without an address, a PDF cannot.
test.each([
  ['pdf', { ...file, name: 'Notes.PDF' }],
  ['pdf', { ...file, name: 'notes', meta: { content_type: 'application/pdf' } }],
  ['sheet', { ...file, name: '成绩.xls' }],
  ['code', { ...file, name: 'a.h' }],
  ['code', { type: 'text', name: 'a.ts', content: 'let a' }],
  ['audio', { ...file, name: 'lesson.webm' }],
  [null, { ...file, name: 'lesson.mp4' }],
  [null, { ...file, name: 'pdf' }],
  // Of a temporary chat only the text is known.
  [null, { type: 'text', id: 't1', name: 'notes.pdf', content: 'F = ρgV' }],
])('%s for %j', (kind, item) => {
  expect(previewKind(item)).toBe(kind);
});

test.each([
  [{ ...file }, /\/resources\/f1\/content$/],
  [{ ...file, url: 'https://example.org/a.pdf' }, /^https:\/\/example\.org\/a\.pdf$/],
  [{ ...file, url: 'data:text/plain,a' }, /^data:text\/plain,a$/],
])('%j lies at %s', (item, address) => {
  expect(fileLocation(item)).toMatch(address);
});

// The shortcut for data: addresses holds for the type file alone, so a doc doesn't get it.
test.each(['javascript:alert(1)', '../identity/sessions', 'data:text/html,a'])(
  'a page of a shared chat cannot have %s opened',
  (url) => expect(fileLocation({ type: 'doc', url })).toBeNull(),
);

test('a long text loses nothing in parts', () => {
  // 150 repeats hold 300 line ends: parts of 200 and 100 lines, then the unended rest.
  const text = 'F = ρgV\r\n\n'.repeat(150) + 'end';
  expect(textParts(text)).toHaveLength(3);
  expect(textParts(text).join('')).toBe(text);
});
