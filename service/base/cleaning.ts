import type { Platform } from '../platform.ts';
import { FILE_FACTS } from '../records.ts';
import { now } from './http.ts';
import { FILE_ID } from './links.ts';
import { breathe, workOn } from './parts.ts';
import type { Store } from './store.ts';

const DAY = 86_400;
/** A tab keeps what was being written over the summer holidays, too. */
const LONGEST_DRAFT = 90 * DAY;

/** Notes which files have been in use, so that no draft waits for them. What was sent is no use of its own. */
export function noteLeftFiles({ resources, store }: Platform) {
  store.onDelete = (collection, files) => {
    if (collection === 'receipts') return;
    // Most of these ids are those of messages.
    for (const { id } of resources.brief([...files], FILE_FACTS)) {
      if (!resources.get(id)?.is_left) resources.change(id, { is_left: true });
    }
  };
}

/** What nobody needs any more goes once a day. */
export async function cleanUp(platform: Platform) {
  const { receipts, sessions } = platform;
  sessions.delete(sessions.idsBelow('expires_at', now()));
  receipts.delete(receipts.idsBelow('created_at', now() - DAY));
  await removeLeftFiles(platform);
}

/**
 * Uploads that nothing names: the photos of deleted chats, the originals behind moments. One that has never been in use
 * may wait in a draft, of which only its page knows.
 */
async function removeLeftFiles({ resources, store }: Platform) {
  const old = resources.idsBelow('created_at', now() - DAY);
  const left = new Set(old.filter((id) => id.match(FILE_ID)?.[0] === id));
  const keepNamed = (text: string, own?: unknown) => {
    for (const id of text.match(FILE_ID) ?? []) if (id !== own) left.delete(id.toLowerCase());
  };
  const isOver = (id: string) => {
    const file = resources.get(id);
    return file?.is_left || Number(file?.created_at) < now() - LONGEST_DRAFT;
  };
  const everything = textsIn(store);
  // Also what has moved behind the place that is being read.
  store.onWrite = keepNamed;
  try {
    while (workOn(everything, ({ id, text }) => keepNamed(String(text), id))) await breathe();
    const gone = left.values().filter(isOver);
    while (store.together(() => workOn(gone, (id) => resources.drop(id)))) await breathe();
  } finally {
    store.onWrite = undefined;
  }
}

/** All records, and what several pages write together: one at a time, however many there are. */
function* textsIn({ database }: Store) {
  const records = database.prepare(
    'SELECT rowid, id, data AS text FROM records WHERE rowid > ? ORDER BY rowid LIMIT 1',
  );
  for (let row = records.get(0); row; row = records.get(row.rowid)) yield row;
  const documents = database.prepare(
    `SELECT id, CAST(bytes AS TEXT) AS text FROM contents
     WHERE id > ? AND id < 'document;' ORDER BY id LIMIT 1`,
  );
  for (let row = documents.get('document:'); row; row = documents.get(row.id)) yield row;
}
