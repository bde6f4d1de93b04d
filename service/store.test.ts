import { expect, test, vi } from 'vitest';
import { Store } from './base/store.ts';

test.each([
  [
    'nested deeper than SQLite reads',
    `{"id":"odd","owner":${'['.repeat(2000)}${']'.repeat(2000)}}`,
  ],
  ['cut off', '{"id":"odd","own'],
])('a record that is %s hides no other', (_kind, data) => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const store = new Store();
  const notes = store.collection<{ id: string; owner: string }>('notes', { whose: [] });
  const note = notes.put({ id: 'n', owner: 'student' });
  store.database.prepare("INSERT INTO records VALUES ('notes', 'odd', ?)").run(data);

  expect(notes.find({ owner: 'student' })).toEqual(note);
  expect(notes.all()).toContainEqual(note);
  expect(notes.mentions('student', { owner: 'student' })).toBe(true);
});
