/*
 * Tests the search for words within the records of one owner, from single characters to a text of
 * many millions. Each test declares a collection with a function that yields the text to search,
 * and reads the matches back through all(). Besides matching itself, the tests cover an index that
 * must keep up with changes, with records stored before there was a search, and with a database
 * whose rows were packed anew.
 */
import { expect, test, vi } from 'vitest';
import { Store } from './base/store.ts';

interface Note {
  id: string;
  owner: string;
  text: string;
  at?: number;
}
/**
 * Without as const the field names would widen to string and no longer tell which field of a note
 * they mean.
 */
const lookups = {
  whose: [],
  indexes: [['owner' as const, 'at' as const]],
  search: { within: 'owner' as const, text: ({ text }: Note) => text },
};

// Characters match wherever they stand in a row, even inside a word, and regardless of case. 作用叶绿
// fails because 在 and a space lie between its halves. Words parted by a space must all occur, in
// any order. Quotes, OR and NOT count as text, not as query syntax.
test.each([
  ['光合', true],
  ['作用', true],
  ['合作用在', true],
  ['叶', true],
  ['绿', true],
  ['作用叶绿', false],
  ['作叶', false],
  ['PHOTO', true],
  ['synthesis', true],
  ['x=3', true],
  ['x=4', false],
  ['叶绿体 光合', true],
  ['叶绿体 呼吸', false],
  ['🌱', true],
  ['" OR *', false],
  ['NOT', false],
  ['＝', false],
])('“%s” is found: %s', (words, expected) => {
  const notes = new Store().collection('notes', lookups);
  notes.put({ id: 'n', owner: 'a-1', text: '光合作用在 叶绿体里。Photosynthesis, x = 3 (x=3) 🌱' });
  expect(notes.all({ owner: 'a-1' }, { words })).toHaveLength(expected ? 1 : 0);
  expect(notes.all({ owner: 'a-2' }, { words })).toEqual([]);
});

test('the search follows changes, new owners and deletions', () => {
  const notes = new Store().collection('notes', lookups);
  const found = (owner: string, words: string) =>
    notes.all({ owner }, { words, latest: 'at' }).map(({ id }) => id);
  for (const id of ['one', 'two', 'three']) notes.put({ id, owner: 'ming', text: '浮力', at: 1 });
  // The newest time comes first, and among equal times the record that was put later: 'three'
  // before 'two'.
  notes.change('one', { at: 2 });
  expect(found('ming', '浮力')).toEqual(['one', 'three', 'two']);

  notes.change('one', { text: '重力' });
  notes.change('two', { owner: 'li' });
  notes.delete('three');
  // A new record straight after a deletion: should it take over the row number of 'three', the old
  // text must not be found through it.
  notes.put({ id: 'four', owner: 'ming', text: '弹力' });
  expect(found('ming', '浮力')).toEqual([]);
  expect(found('ming', '重力')).toEqual(['one']);
  expect(found('li', '浮力')).toEqual(['two']);
});

test('records of earlier releases are found too, whatever lies between them', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const store = new Store();
  // Declared without a search at first, so that the records below are stored before any text is
  // asked of them.
  const before = store.collection<Note>('notes', { whose: [] });
  before.put({ id: 'old', owner: 'ming', text: '浮力' });
  // The number 7 has no trim, so the text function declared below throws for this record.
  before.put({ id: 'odd', owner: 'ming', text: 7 as never });
  store.database.exec(`INSERT INTO records VALUES ('notes', 'cut', '{"id":"cut","owner":"mi')`);

  const notes = store.collection('notes', {
    ...lookups,
    search: { within: 'owner', text: ({ text }: Note) => text.trim() },
  });
  expect(notes.all({ owner: 'ming' }, { words: '浮力' })).toMatchObject([{ id: 'old' }]);
  // A record whose text cannot be had is still listed, here in second place.
  expect(notes.all({ owner: 'ming' }, { from: 1, count: 1 })).toMatchObject([{ id: 'odd' }]);
});

test('a file that was packed anew gives each text back to its own record', () => {
  const store = new Store();
  const notes = store.collection('notes', lookups);
  for (const text of ['重力', '浮力', '弹力']) notes.put({ id: text, owner: 'ming', text });
  // Searches once, so that anything put off until a search is done before the rows are packed.
  notes.all({ owner: 'ming' }, { words: '浮力' });
  notes.delete('重力');
  // VACUUM may renumber the rows of a table without an integer primary key. With the first record
  // gone the others could move up, and an index tied to the old numbers would point to the wrong
  // record.
  store.database.exec('VACUUM');

  const reopened = store.collection('notes', lookups);
  expect(reopened.all({ owner: 'ming' }, { words: '浮力' })).toMatchObject([{ id: '浮力' }]);
});

test('a text of any length is found by both its ends, and ends nobody else’s search', () => {
  // The filler makes 28 million characters, but only in the text to be searched; the stored record
  // stays short.
  const text = ({ text }: Note) => text.replace('…', 'Energy '.repeat(4e6));
  const notes = new Store().collection('notes', { whose: [], search: { within: 'owner', text } });
  const owner = '3b241101-e2bb-4255-8caf-4136c566a962';
  notes.put({ id: 'long', owner, text: '浮力 … 重力' });
  notes.put({ id: 'short', owner, text: '重力' });
  expect(notes.all({ owner }, { words: '浮力' }).map(({ id }) => id)).toEqual(['long']);
  // Finds the word behind the filler, and also the short record that was put after the long one.
  expect(notes.all({ owner }, { words: '重力' }).map(({ id }) => id)).toEqual(['long', 'short']);
});
