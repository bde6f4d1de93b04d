/*
 * Keeps notes for each person and serves them as HTTP routes over a collection that is handed in.
 * A request passes `active` first. Routes with an id then get their note from `mine` before they
 * show, change or delete it, while the list is narrowed to the owner by its query. Both writing
 * routes stamp `updated_at`, by which the list is sorted.
 */
import { randomUUID } from 'node:crypto';
import { type Context, Hono } from 'hono';
import { active, bodyOf, incomplete, now, partOf, requireShort, type Visit } from '../base/http.ts';
import type { Collection, Store } from '../base/store.ts';
import { mine } from '../people/access.ts';

/** The service's side of the example of a new subject. `npm run dev` and tests have it. */
export interface Note {
  id: string;
  /**
   * Taken from the signed-in person when the note is made; no route changes it afterwards.
   */
  owner: string;
  title: string;
  text: string;
  /**
   * Null until a patch brings a string. A patch with anything else, null included, keeps the known
   * value.
   */
  chat_id: string | null;
  updated_at: number;
}

/** A subject of its own has its record and its collection in `records.ts`, among all others. */
export const openNotes = (store: Store) =>
  store.collection<Note>('notes', {
    whose: ['owner'],
    letsGoOf: { chat_id: 'chats' },
    indexes: [['owner', 'updated_at']],
    search: { within: 'owner', text: ({ title, text }) => `${title}\n${text}` },
  });

const PAGE = 30;

export function notes({ notes }: { notes: Collection<Note> }) {
  // A title of nothing but spaces is empty once trimmed and ends in `incomplete`.
  const titleFrom = (c: Context, given: unknown, known?: string) =>
    requireShort(c, 'title', given, known).trim() || incomplete(c);

  return new Hono<Visit>()
    .use(active)
    .get('/', (c) => {
      const { query: words, page } = c.req.query();
      const part = partOf(page, PAGE);
      return c.json(
        notes.all({ owner: c.var.person.id }, { latest: 'updated_at', words, ...part }),
      );
    })
    .post('/', async (c) => {
      const { title, text } = await bodyOf(c);
      return c.json(
        notes.put({
          id: randomUUID(),
          owner: c.var.person.id,
          title: titleFrom(c, title),
          text: requireShort(c, 'text', text),
          chat_id: null,
          updated_at: now(),
        }),
      );
    })
    .get('/:id', (c) => c.json(mine(c, notes)))
    .patch('/:id', async (c) => {
      const known = mine(c, notes);
      // The defaults stand in for fields left out of the body. An explicit null isn't replaced and
      // goes on to the checks below.
      const { title = known.title, text = known.text, chat_id } = await bodyOf(c);
      return c.json(
        notes.change(known.id, {
          title: titleFrom(c, title, known.title),
          text: requireShort(c, 'text', text, known.text),
          chat_id: typeof chat_id === 'string' ? chat_id : known.chat_id,
          updated_at: now(),
        }),
      );
    })
    .delete('/:id', (c) => {
      notes.delete(mine(c, notes).id);
      return c.json(true);
    });
}
