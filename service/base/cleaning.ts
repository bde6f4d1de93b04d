import type { Platform } from '../platform.ts';
import { now } from './http.ts';
import { breathe, workOn } from './parts.ts';
import type { Store } from './store.ts';

const DAY = 86_400;
/** A tab keeps what was being written over the holidays, too. */
const LONGEST_DRAFT = 30 * DAY;

/** What names a file wherever it stands, also in the address of a picture. */
export const ID = /[\da-f]{8}-(?:[\da-f]{4}-){3}[\da-f]{12}/gi;

/** What nobody needs any more goes once a day. */
export async function cleanUp(platform: Platform) {
  const { receipts, sessions } = platform;
  sessions.delete(sessions.idsBelow('expires_at', now()));
  receipts.delete(receipts.idsBelow('created_at', now() - DAY));
  await removeLeftFiles(platform);
}

/**
 * Uploads that nothing names any more: the photos of deleted chats, the originals behind moments. A younger one may wait
 * in a draft, of which only its page knows.
 */
async function removeLeftFiles({ resources, store }: Platform) {
  const old = resources.idsBelow('created_at', now() - LONGEST_DRAFT);
  const left = new Set(old.filter((id) => id.match(ID)?.[0] === id));
  const keepNamed = (text: string, own?: unknown) => {
    for (const id of text.match(ID) ?? []) if (id !== own) left.delete(id.toLowerCase());
  };
  const everything = textsIn(store);
  // Also what has moved behind the place that is being read.
  store.onWrite = keepNamed;
  try {
    while (workOn(everything, ({ id, text }) => keepNamed(String(text), id))) await breathe();
    const gone = left.values();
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
