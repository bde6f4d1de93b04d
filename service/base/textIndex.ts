import type { DatabaseSync, SQLInputValue } from 'node:sqlite';
import { noteIfRoom } from './folder.ts';

/** What can be found by the words in it: one person's chats, one knowledge base's passages. */
export interface Searchable<T> {
  /** The field that names whose it is; a search stays within one of them. */
  within: keyof T & string;
  text: (record: T) => string;
}

interface Source {
  collection: string;
  textOf: (id: string) => string;
}

/** Milliseconds of work at a time, so that nobody waits for a text that nobody looks for yet. */
const SLICE = 20;

/**
 * Characters of one text that are taken in. Each costs forty times its size, while everybody waits: a chat of
 * 30 MB would end the service, and again after each start.
 */
const LONGEST = 500_000;

/**
 * Finds texts by any piece of them. Chinese sets no spaces between words, and most have two characters:
 * so each pair of neighbouring characters is an entry. It begins with whose text it is, and a search
 * reads nobody else's, however many there are.
 *
 * A changed text waits for a quiet moment: a chat is saved many times before anybody looks for it. A
 * search takes in first what waits in its own reach.
 */
export class TextIndex {
  #database: DatabaseSync;
  #together: (change: () => void) => void;
  #sources: Source[] = [];
  #isPlanned = false;

  /** `together` stores several changes as one. */
  constructor(database: DatabaseSync, together: (change: () => void) => void) {
    this.#database = database;
    this.#together = together;
    database.exec(`
      CREATE TABLE IF NOT EXISTS texts (
        place INTEGER PRIMARY KEY,
        collection TEXT NOT NULL,
        id TEXT NOT NULL,
        within TEXT,
        waits INTEGER NOT NULL DEFAULT 1,
        UNIQUE (collection, id)
      );
      CREATE INDEX IF NOT EXISTS "texts that wait" ON texts (collection, within) WHERE waits;
      CREATE VIRTUAL TABLE IF NOT EXISTS pairs USING fts5(
        text, content = '', contentless_delete = 1, tokenize = "ascii tokenchars ':_'"
      );
    `);
  }

  /** What this index doesn't know yet gets its turn, and what is gone or stands elsewhere is forgotten. */
  add(source: Source, within: string) {
    this.#sources.push(source);
    this.#database.exec(`
      DELETE FROM texts WHERE NOT EXISTS (
        SELECT 1 FROM records
        WHERE rowid = place AND collection = texts.collection AND id = texts.id
      );
      INSERT OR IGNORE INTO texts (place, collection, id, within)
        SELECT rowid, collection, id, "${within}" FROM records
        WHERE collection = '${source.collection}';
    `);
    this.#soon();
  }

  changed(collection: string, id: string, within: unknown) {
    this.#database
      .prepare(
        `INSERT INTO texts (place, collection, id, within)
         SELECT rowid, collection, id, ? FROM records WHERE collection = ? AND id = ?
         ON CONFLICT DO UPDATE SET within = excluded.within, waits = 1`,
      )
      .run(String(within), collection, id);
    this.#soon();
  }

  /** Forgets the texts whose places this query gives. */
  deleteAll(places: string, values: SQLInputValue[]) {
    for (const [table, place] of [
      ['pairs', 'rowid'],
      ['texts', 'place'],
    ]) {
      this.#database.prepare(`DELETE FROM ${table} WHERE ${place} IN (${places})`).run(...values);
    }
  }

  clear() {
    this.#database.exec(`DELETE FROM texts; INSERT INTO pairs (pairs) VALUES ('delete-all');`);
  }

  /**
   * What to match `pairs` with for the texts that hold each of these words, given apart by spaces. The
   * rows found are those of `records`. Words without a letter or digit match nothing.
   */
  queryFor(collection: string, within: string, words: string): string {
    const source = this.#sources.find((one) => one.collection === collection);
    // Without room, what was taken in before is still found.
    if (source)
      noteIfRoom(() => {
        while (this.#takeIn(source, within));
      });
    const phrases = words.split(/\s+/).flatMap((word) => phraseOf(within, word) ?? []);
    return phrases.join(' AND ') || '""';
  }

  /** The same for texts that have anything in common with this one, such as a question. */
  queryAbout(collection: string, within: string, text: string): string {
    this.queryFor(collection, within, '');
    const phrases = wordsOf(text).flatMap((word) => phraseOf(within, word) ?? []);
    return [...new Set(phrases)].slice(0, 100).join(' OR ') || '""';
  }

  #soon(wait = 3000) {
    if (this.#isPlanned) return;
    this.#isPlanned = true;
    setTimeout(() => {
      this.#isPlanned = false;
      if (!this.#database.isOpen) return;
      try {
        if (this.#sources.some((source) => this.#takeIn(source))) this.#soon(SLICE);
      } catch (error) {
        // It all waits on, for the next change or search.
        console.error(error);
      }
    }, wait).unref();
  }

  /** Takes in texts for a moment, and says whether others still wait. */
  #takeIn({ collection, textOf }: Source, within?: string): boolean {
    const waiting = this.#database
      .prepare(
        `SELECT place, id, within FROM texts
         WHERE waits AND collection = ? ${within === undefined ? '' : 'AND within = ?'} LIMIT 100`,
      )
      .all(collection, ...(within === undefined ? [] : [within]));
    const end = performance.now() + SLICE;
    const write = this.#database.prepare(
      'INSERT OR REPLACE INTO pairs (rowid, text) VALUES (?, ?)',
    );
    const settle = this.#database.prepare('UPDATE texts SET waits = 0 WHERE place = ?');
    this.#together(() => {
      for (const { place, id, within } of waiting) {
        write.run(place, pairsOf(String(within), endsOf(textOf(String(id)))).join(' '));
        settle.run(place);
        if (performance.now() > end) break;
      }
    });
    return waiting.length > 0;
  }
}

/** A text that is too long is found by its beginning, which names it, and by what was added last. */
const endsOf = (text: string) =>
  text.length > LONGEST ? `${text.slice(0, LONGEST / 2)} ${text.slice(-LONGEST / 2)}` : text;

const runsOf = (text: string) =>
  (
    text
      .normalize('NFKC')
      .toLowerCase()
      .match(/[\p{L}\p{N}\p{M}\p{So}]+/gu) ?? []
  ).map((run) => [...run]);

/** Chinese sets no spaces, so each pair of its characters may be a word. */
export const wordsOf = (text: string) =>
  runsOf(text)
    .flatMap((run) => run.join('').match(/\p{Script=Han}+|\P{Script=Han}+/gu) ?? [])
    .flatMap((part) => {
      if (!/\p{Script=Han}/u.test(part)) return [part];
      const characters = [...part];
      return characters.slice(1).map((character, at) => characters[at] + character);
    });

/** "光合 x" gives 光合, 合 and x: the last character of a run stands alone. */
function pairsOf(within: string, text: string) {
  const owner = `${within.replaceAll(/\W/g, '_')}:`;
  return runsOf(text).flatMap((run) =>
    run.map((character, at) => owner + character + (run[at + 1] ?? '')),
  );
}

/** The pairs of a word in their order. It may go on where the word ends. */
function phraseOf(within: string, word: string) {
  const pairs = pairsOf(within, word);
  if ((runsOf(word).at(-1)?.length ?? 0) > 1) pairs.pop();
  return pairs.length ? `"${pairs.join(' ')}" *` : null;
}
