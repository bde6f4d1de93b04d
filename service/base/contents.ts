import type { Context } from 'hono';
import { encodingOf } from '#base/decodeText.ts';
import type { Store } from './store.ts';

/** So much of a text tells how it is written. */
const START = 2 ** 16;

/** What people upload must not act as a page of ours: these types never do, of all others nobody can be sure. */
const HARMLESS =
  /^(image\/(png|jpeg|gif|webp)|(audio|video)\/[\w.+-]+|application\/pdf|text\/plain)$/i;

/** The bytes of files and pictures, each under an id of its owner's choosing. */
export class Contents {
  #store: Store;

  constructor(store: Store) {
    this.#store = store;
  }

  put(id: string, bytes: Uint8Array) {
    // A statement that is kept for the next time would keep the bytes, too.
    const statement = this.#store.database.prepare(
      'INSERT INTO contents (id, bytes) VALUES (?, ?) ON CONFLICT (id) DO UPDATE SET bytes = excluded.bytes',
    );
    this.#store.together(() => statement.run(id, bytes));
  }

  get(id: string, start = 0, length = 2 ** 31) {
    const row = this.#store.database
      .prepare('SELECT substr(bytes, ?, ?) AS bytes FROM contents WHERE id = ?')
      .get(start + 1, length, id);
    // SQLite hands out an empty content as null.
    return row && ((row.bytes ?? new Uint8Array()) as Uint8Array<ArrayBuffer>);
  }

  sizeOf(id: string) {
    const row = this.#store.database
      .prepare('SELECT length(bytes) AS size FROM contents WHERE id = ?')
      .get(id);
    return row ? Number(row.size) : null;
  }

  delete(id: string) {
    this.#store.write('DELETE FROM contents WHERE id = ?', id);
  }

  /** Answers with the bytes, or with the part of them that a player asks for. */
  serve(c: Context, id: string, type: string) {
    const size = this.sizeOf(id);
    if (size === null) return null;

    // Without it browsers guess, and Chinese turns into signs.
    const isText = /^text\/[\w.+-]+$/.test(type);
    const encoding = isText && encodingOf(this.get(id, 0, START)!, size <= START);
    c.header('Content-Type', encoding ? `${type}; charset=${encoding}` : type);
    c.header('Accept-Ranges', 'bytes');
    c.header('Cache-Control', 'private, no-cache');
    c.header('X-Content-Type-Options', 'nosniff');
    if (!HARMLESS.test(type)) c.header('Content-Security-Policy', 'sandbox');

    const range = rangeOf(c.req.header('range'), size);
    if (!range) return c.body(this.get(id)!);
    const [start, end] = range;
    if (start > end) {
      c.header('Content-Range', `bytes */${size}`);
      return c.body(null, 416);
    }
    c.header('Content-Range', `bytes ${start}-${end}/${size}`);
    return c.body(this.get(id, start, end - start + 1)!, 206);
  }
}

/** First and last byte wanted. Lists of ranges and other units get everything. */
function rangeOf(header: string | undefined, size: number) {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? [];
  if (!first && !last) return null;
  if (!first) return [Math.max(0, size - Number(last)), size - 1];
  return [Number(first), last ? Math.min(Number(last), size - 1) : size - 1];
}
