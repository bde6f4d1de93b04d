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

test.each([
  ['gives back what it deleted, with all that hung on it', false, [1, 1]],
  ['gives back nothing that has lost its place meanwhile', true, [0, 0]],
])('a long change that fails %s', async (_, isPlaceGone, left) => {
  const store = new Store();
  const places = store.collection('places', { whose: [] });
  const invitations = store.collection<{ id: string; place_id: string }>('invitations', {
    whose: [],
    goesWith: { place_id: 'places' },
  });
  const notices = store.collection<{ id: string; invitation_id: string }>('notices', {
    whose: [],
    goesWith: { invitation_id: 'invitations' },
  });
  places.put({ id: 'place' });
  invitations.put({ id: 'invitation', place_id: 'place' });
  notices.put({ id: 'notice', invitation_id: 'invitation' });

  const change = store.togetherInParts(['invitation', ''], (id) => {
    if (!id) throw new Error('The second one fails.');
    invitations.delete(id);
    if (isPlaceGone) setImmediate(() => places.delete('place'));
    // So long that others have their turn, and what was done until then is stored.
    for (const begin = performance.now(); performance.now() < begin + 20;);
  });
  await expect(change).rejects.toThrow('second');
  expect([invitations.count(), notices.count()]).toEqual(left);
});
