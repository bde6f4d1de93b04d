import { DatabaseSync, type SQLInputValue } from 'node:sqlite';

export interface Identified {
  id: string;
}

/** All records of the service, as JSON, in one SQLite file. Each area keeps its own collections. */
export class Store {
  readonly database: DatabaseSync;

  constructor(file = ':memory:') {
    this.database = new DatabaseSync(file);
    this.database.exec(`
      PRAGMA journal_mode = WAL;
      PRAGMA synchronous = NORMAL;
      CREATE TABLE IF NOT EXISTS records (
        collection TEXT NOT NULL,
        id TEXT NOT NULL,
        data TEXT NOT NULL,
        PRIMARY KEY (collection, id)
      );
      CREATE TABLE IF NOT EXISTS contents (id TEXT PRIMARY KEY, bytes BLOB NOT NULL);
    `);
  }

  collection<T extends Identified>(name: string) {
    return new Collection<T>(this.database, name);
  }

  /** Runs several changes as one; a failure takes all of them back. */
  together<T>(change: () => T): T {
    if (this.database.isTransaction) return change();
    this.database.exec('BEGIN');
    try {
      const result = change();
      this.database.exec('COMMIT');
      return result;
    } catch (error) {
      // On a full disk SQLite has taken everything back itself.
      if (this.database.isTransaction) this.database.exec('ROLLBACK');
      throw error;
    }
  }

  clear() {
    this.database.exec('DELETE FROM records; DELETE FROM contents;');
  }
}

export class Collection<T extends Identified> {
  #database: DatabaseSync;
  #name: string;

  constructor(database: DatabaseSync, name: string) {
    this.#database = database;
    this.#name = name;
  }

  get(id: string): T | undefined {
    const row = this.#database
      .prepare('SELECT data FROM records WHERE collection = ? AND id = ?')
      .get(this.#name, id);
    return row && this.#read(row);
  }

  /** The records whose fields equal those of `match`, oldest first. */
  all(match: Partial<T> = {}): T[] {
    const { condition, values } = this.#where(match);
    return this.#database
      .prepare(`SELECT data FROM records WHERE ${condition} ORDER BY rowid`)
      .all(...values)
      .map((row) => this.#read(row))
      .filter((record) => record !== undefined);
  }

  /** One damaged record is missing; it must not take all others with it. */
  #read({ data }: Record<string, unknown>): T | undefined {
    try {
      return JSON.parse(String(data));
    } catch {
      console.error(`A damaged record of ${this.#name} was left out.`);
    }
  }

  find(match: Partial<T>): T | undefined {
    return this.all(match)[0];
  }

  /** Whether any of these records holds this text, such as the id of something else. */
  mentions(text: string, match: Partial<T> = {}): boolean {
    const { condition, values } = this.#where(match);
    return !!this.#database
      .prepare(`SELECT 1 FROM records WHERE ${condition} AND instr(data, ?) LIMIT 1`)
      .get(...values, text);
  }

  #where(match: Partial<T>) {
    const fields = Object.entries(match);
    // Without the CASE one record that SQLite can't read would end the whole query.
    const equals = ' AND CASE WHEN json_valid(data) THEN json_extract(data, ?) IS ? END';
    return {
      condition: `collection = ?${equals.repeat(fields.length)}`,
      values: [
        this.#name,
        ...fields.flatMap(([field, value]) => [`$."${field}"`, comparable(value)]),
      ],
    };
  }

  count(): number {
    const row = this.#database
      .prepare('SELECT count(*) AS count FROM records WHERE collection = ?')
      .get(this.#name);
    return Number(row?.count);
  }

  put(record: T): T {
    this.#database
      .prepare(
        `INSERT INTO records (collection, id, data) VALUES (?, ?, ?)
         ON CONFLICT (collection, id) DO UPDATE SET data = excluded.data`,
      )
      .run(this.#name, record.id, JSON.stringify(record));
    return record;
  }

  /** Changes some fields of a record that exists. */
  change(id: string, fields: Partial<T>): T {
    const record = this.get(id);
    if (!record) throw new Error(`${this.#name} has no record ${id}`);
    return this.put({ ...record, ...fields });
  }

  delete(id: string): boolean {
    return (
      this.#database
        .prepare('DELETE FROM records WHERE collection = ? AND id = ?')
        .run(this.#name, id).changes > 0
    );
  }
}

/** SQLite knows no booleans: its JSON functions give 1 and 0. */
function comparable(value: unknown): SQLInputValue {
  if (typeof value === 'boolean') return value ? 1 : 0;
  return (value ?? null) as SQLInputValue;
}
