/*
 * Exercises the record store against real SQLite: damaged rows, long changes that fail partway,
 * disks that refuse writes, and the size of a file after a restart. The earlier tests open a store
 * without a path; the last two work on files in a shared temporary folder, because they must close
 * the database and open it again. To stand in for a full disk, a helper installs triggers that
 * make commits fail, and the function it returns lets writes through again.
 */
import { mkdtempSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, onTestFinished, test, vi } from 'vitest';
import { Store } from './base/store.ts';

/** As on a full disk, each change goes well until it is to be stored. Answers what makes room again. */
function fillDisk({ database }: Store) {
  // A deferred foreign key is checked only at commit. A row in taken that points to room 1 is
  // therefore accepted at first, and the commit fails as long as room is empty.
  database.exec(`
    CREATE TABLE room (id INTEGER PRIMARY KEY);
    CREATE TABLE taken (id INTEGER REFERENCES room DEFERRABLE INITIALLY DEFERRED);`);
  for (const change of ['INSERT ON records', 'UPDATE ON records', 'UPDATE ON texts']) {
    database.exec(
      `CREATE TRIGGER "${change}" AFTER ${change} BEGIN INSERT INTO taken VALUES (1); END`,
    );
  }
  // Row 1 satisfies every reference, so later commits pass although the triggers stay in place.
  // The insert itself touches neither records nor texts and so sets off none of them.
  return () => database.exec('INSERT INTO room VALUES (1)');
}

// Two thousand nested arrays are still valid JSON for JSON.parse, while SQLite's own JSON
// functions stop at a fixed depth. The second text is valid for neither.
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
  // Goes straight into the table, as put takes an object and could not produce text that breaks
  // off.
  store.database.prepare("INSERT INTO records VALUES ('notes', 'odd', ?)").run(data);

  expect(notes.find({ owner: 'student' })).toEqual(note);
  expect(notes.all()).toContainEqual(note);
  expect(notes.mentions('student', { owner: 'student' })).toBe(true);
});

// The two numbers are the invitations and notices left after the failure. A notice hangs on its
// invitation and that on its place, so once the place is gone neither may come back.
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

  // The first part deletes the invitation, and its notice with it; the empty id then makes the
  // second part throw.
  const change = store.togetherInParts(['invitation', ''], (id) => {
    if (!id) throw new Error('The second one fails.');
    invitations.delete(id);
    // Runs only when the event loop gets a turn, so the place disappears between the first part
    // and the failure, not within the first part.
    if (isPlaceGone) setImmediate(() => places.delete('place'));
    // So long that others have their turn, and what was done until then is stored.
    for (const begin = performance.now(); performance.now() < begin + 20;);
  });
  await expect(change).rejects.toThrow('second');
  expect([invitations.count(), notices.count()]).toEqual(left);
});

test('a long change without room even to go back does so as soon as there is some', async () => {
  // Only setTimeout is faked: the waiting loop below needs the real clock, and setImmediate must
  // still fire between the two parts.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const store = new Store();
  const notes = store.collection<{ id: string; text: string }>('notes', { whose: [] });
  notes.put({ id: 'one', text: 'as it was' });
  let makeRoom = () => {};

  const change = store.togetherInParts(['half', 'whole'], (text) => {
    notes.put({ id: 'one', text });
    // The disk fills up once 'half' is stored, so neither 'whole' nor the way back to 'as it was'
    // can be committed.
    if (text === 'half') setImmediate(() => (makeRoom = fillDisk(store)));
    for (const begin = performance.now(); performance.now() < begin + 20;);
  });
  await expect(change).rejects.toThrow();
  expect(notes.get('one')).toMatchObject({ text: 'half' });
  makeRoom();
  // Moves the faked clock five seconds on, so that an attempt waiting on setTimeout runs without
  // the test waiting as long.
  await vi.advanceTimersByTimeAsync(5000);
  await expect.poll(() => notes.get('one')).toMatchObject({ text: 'as it was' });
});

const folder = mkdtempSync(join(tmpdir(), 'tarnis-'));
afterAll(() => rmSync(folder, { recursive: true }));

test('a file that is mostly empty gives its room back at the next start', () => {
  const file = join(folder, 'empty.db');
  const open = () => new Store(file).database;
  const database = open();
  // Deleting the blob of a million bytes frees its pages inside the file without shortening it, so
  // the size taken after closing still includes them.
  database.exec("INSERT INTO contents VALUES ('film', zeroblob(1e6)); DELETE FROM contents");
  database.close();
  const before = statSync(file).size;
  open().close();
  expect(statSync(file).size).toBeLessThan(before - 9e5);
});

test('what people save after the disk was full for a moment is there at the next start', () => {
  const open = () => {
    const store = new Store(join(folder, 'full.db'));
    const notes = store.collection<{ id: string; owner: string }>('notes', {
      whose: [],
      search: { within: 'owner', text: ({ id }) => id },
    });
    return { store, notes };
  };
  const { store, notes } = open();
  notes.put({ id: 'before', owner: 'ming' });
  const makeRoom = fillDisk(store);
  // Even a search is expected to fail here, which shows that it can write before it reads.
  expect(() => notes.all({ owner: 'ming' }, { words: 'before' })).toThrow();
  expect(() => notes.put({ id: 'meanwhile', owner: 'ming' })).toThrow();
  makeRoom();
  notes.put({ id: 'after', owner: 'ming' });
  store.database.close();

  const next = open();
  // 'meanwhile' was refused and must be absent. 'after' must have reached the file, which it would
  // not if a failed commit had left its transaction open.
  expect(next.notes.all().map(({ id }) => id)).toEqual(['before', 'after']);
  next.store.database.close();
});
