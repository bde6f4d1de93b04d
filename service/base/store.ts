import { DatabaseSync, type SQLInputValue, type StatementSync } from 'node:sqlite';
import { NewerData } from './folder.ts';
import { FILE_ID, isInList, type Link, type Links, linksOf, relinked } from './links.ts';
import { breathe, workOn } from './parts.ts';
import { type Searchable, TextIndex } from './textIndex.ts';
import { Turns } from './turns.ts';

/** What is stored says by which release. The number rises when earlier ones would misread it. */
const VERSION = 1;

export interface Identified {
  id: string;
}

type Field<T> = keyof T & string;

/**
 * Whose the records are, and how they are looked for. Everything else can be asked for too, and reads the whole
 * collection.
 */
interface Plan<T> extends Links<T> {
  /**
   * The fields of each index: first those that must equal, then the one that orders, then the rest. Fields that
   * name other records have one by themselves.
   */
  indexes?: Field<T>[][];
  search?: Searchable<T>;
  /** Bytes are stored under the ids of the records, and go with them. */
  hasContents?: boolean;
}

/** Which of the records that match are wanted. */
export interface Selection<T> {
  /** Highest first; otherwise the oldest record is the first. */
  latest?: Field<T>;
  /** Only records whose text holds each of these words. `match` must name whose they are. */
  words?: string;
  /** What no field says. Records are read until there are enough. */
  where?: (record: T) => boolean;
  from?: number;
  count?: number;
}

/** All records of the service, as JSON, in one SQLite file. Each area keeps its own collections. */
export class Store {
  readonly database: DatabaseSync;
  readonly #texts: TextIndex;
  readonly #writes = new Map<string, StatementSync>();
  readonly #collections = new Map<
    string,
    Pick<Collection<Identified>, 'delete' | 'relink' | 'restore'>
  >();
  readonly #longChanges = new Turns({ atOnce: 1 });
  #isChanging = false;
  #remembers = false;
  /** Hears the text of every record that is written. */
  onWrite?: (text: string) => void;
  /** Hears which files the deleted records of a collection may have named. */
  onDelete?: (collection: string, files: Set<string>) => void;

  constructor(file = ':memory:') {
    this.database = new DatabaseSync(file);
    const version = Number(this.database.prepare('PRAGMA user_version').get()?.user_version);
    if (version > VERSION) throw new NewerData();
    // Written through to the disk: what people were told is saved outlives a pulled plug.
    this.database.exec(`
      PRAGMA journal_mode = WAL;
      PRAGMA synchronous = FULL;
      CREATE TABLE IF NOT EXISTS records (
        collection TEXT NOT NULL,
        id TEXT NOT NULL,
        data TEXT NOT NULL,
        PRIMARY KEY (collection, id)
      );
      CREATE TABLE IF NOT EXISTS contents (id TEXT PRIMARY KEY, bytes BLOB NOT NULL);
      CREATE TABLE IF NOT EXISTS before (collection TEXT NOT NULL, id TEXT NOT NULL, data TEXT);
    `);
    if (version < VERSION) this.database.exec(`PRAGMA user_version = ${VERSION}`);
    this.#giveRoomBack();
    this.#texts = new TextIndex(this.database, (change) => this.together(change));
  }

  /** What was deleted leaves empty pages for what comes. A file that has little else is written anew. */
  #giveRoomBack() {
    const isMostlyEmpty = this.database
      .prepare(
        'SELECT 1 FROM pragma_freelist_count, pragma_page_count WHERE freelist_count > page_count / 2',
      )
      .get();
    if (!isMostlyEmpty) return;
    try {
      this.database.exec('VACUUM; PRAGMA wal_checkpoint(TRUNCATE)');
    } catch (error) {
      // It takes some room itself.
      console.error(error);
    }
  }

  collection<T extends Identified>(name: string, plan: Plan<T>) {
    const collection = new Collection<T>(this, this.#texts, name, plan);
    this.#collections.set(name, collection);
    return collection;
  }

  /**
   * Wherever these records of a collection are named, other ids take the place of theirs. Where there is none
   * (`null`), what can't be without them is deleted as well.
   */
  relink(collection: string, ids: Map<string, string | null>) {
    for (const other of this.#collections.values()) other.relink(collection, ids);
  }

  /** Whether any collection has a record with this id. */
  holds(id: string): boolean {
    return !!this.database
      .prepare(
        'SELECT 1 FROM records WHERE collection IN (SELECT value FROM json_each(?)) AND id = ?',
      )
      .get(JSON.stringify([...this.#collections.keys()]), id);
  }

  /** Each change minds every index there is, so SQLite reads its words only once. */
  write(sql: string, ...values: SQLInputValue[]) {
    this.#refuseStray();
    const statement = this.#writes.get(sql) ?? this.database.prepare(sql);
    this.#writes.set(sql, statement);
    statement.run(...values);
  }

  /**
   * Runs several changes as one; a failure takes all of them back. Nothing else begins a transaction: one that
   * nobody ends would swallow all that is saved after it.
   */
  together<T>(change: () => T): T {
    this.#refuseStray();
    if (this.#isChanging) return change();
    this.#isChanging = true;
    try {
      this.database.exec('BEGIN');
      const result = change();
      this.database.exec('COMMIT');
      return result;
    } catch (error) {
      // On a full disk SQLite has taken everything back itself.
      if (this.database.isTransaction) this.database.exec('ROLLBACK');
      throw error;
    } finally {
      this.#isChanging = false;
    }
  }

  /** Whoever saves hears that it failed, and the next one finds everything in order. */
  #refuseStray() {
    const { isTransaction } = this.database;
    if (isTransaction === this.#isChanging) return;
    if (isTransaction) this.database.exec('ROLLBACK');
    throw new Error('Nothing was saved: a transaction was left open, or had ended too early.');
  }

  /**
   * Thousands of changes as one, in parts between which others have their turn. A failure takes all of them back, and
   * after one that was cut off the next start does.
   */
  async togetherInParts<T>(list: T[], change: (item: T) => void) {
    const end = await this.#longChanges.take('');
    const rest = list.values();
    const part = () => {
      this.#remembers = true;
      try {
        return workOn(rest, change);
      } finally {
        this.#remembers = false;
      }
    };
    const takeAllBack = async () => {
      while (this.takeBack()) await breathe();
    };
    try {
      await takeAllBack();
      while (this.together(part)) await breathe();
      this.database.exec('DELETE FROM before');
    } catch (error) {
      await takeAllBack().catch(() => this.#takeBackSoon());
      throw error;
    } finally {
      end();
    }
  }

  /** A full disk has no room for that either. Left to the next start, it would undo what people save until then. */
  #takeBackSoon() {
    setTimeout(() => {
      if (this.database.isOpen) this.togetherInParts([], () => {}).catch(() => {});
    }, 5000).unref();
  }

  /** Notes how a record was before such a change. */
  remember(collection: string, id: string) {
    if (!this.#remembers) return;
    this.write(
      `INSERT INTO before VALUES (?1, ?2, (SELECT data FROM records WHERE collection = ?1 AND id = ?2))`,
      collection,
      id,
    );
  }

  /** Whether a record was deleted in such a change, and is still to be put back. */
  comesBack(id: string): boolean {
    return !!this.database
      .prepare('SELECT 1 FROM before WHERE id = ? AND data IS NOT NULL')
      .get(id);
  }

  /** Puts back some of what was noted, the last first. Answers whether there is more. */
  takeBack(): boolean {
    const noted = this.database
      .prepare('SELECT rowid, * FROM before ORDER BY rowid DESC LIMIT 100')
      .all();
    this.together(() => {
      for (const { rowid, collection, id, data } of noted) {
        const records = this.#collections.get(String(collection));
        if (data === null) records?.delete(String(id));
        else records?.restore(JSON.parse(String(data)));
        this.write('DELETE FROM before WHERE rowid = ?', rowid);
      }
    });
    return noted.length > 0;
  }

  clear() {
    this.database.exec('DELETE FROM records; DELETE FROM contents; DELETE FROM before;');
    this.#texts.clear();
  }
}

type Condition = { condition: string; values: SQLInputValue[] };

export class Collection<T extends Identified> {
  #store: Store;
  #database: DatabaseSync;
  #texts: TextIndex;
  #name: string;
  #columns: Set<string>;
  /** The fields by which the whole collection lies in order. */
  #orders: Set<string>;
  #search: Searchable<T> | undefined;
  #hasContents: boolean;
  #one: StatementSync;
  readonly links: Link[];
  /** Hears of every record that is written or deleted. */
  onChange?: (record: T) => void;

  constructor(store: Store, texts: TextIndex, name: string, plan: Plan<T>) {
    const { indexes = [], search, hasContents = false } = plan;
    this.#store = store;
    this.#database = store.database;
    this.#texts = texts;
    this.#name = name;
    this.#search = search;
    this.#hasContents = hasContents;
    this.#one = store.database.prepare('SELECT data FROM records WHERE collection = ? AND id = ?');
    this.links = linksOf(plan);
    this.#columns = new Set(['id', ...indexes.flat(), ...(search ? [search.within] : [])]);
    this.#orders = new Set(indexes.flatMap((fields) => (fields.length > 1 ? [] : fields)));
    this.#openColumns();
    const known = new Set(['id', ...indexes.map(([first]) => first as string)]);
    const named = this.links.filter((link) => !isInList(link) && !known.has(link.path));
    this.#openIndexes([...indexes, ...named.map(({ path }) => [path])]);
    if (search) {
      texts.add({ collection: name, textOf: (id) => this.#textOf(id) }, search.within);
    }
  }

  /** A record of an odd shape has no text, and keeps no other from being found. */
  #textOf(id: string) {
    const record = this.get(id);
    try {
      return (record && this.#search?.text(record)) ?? '';
    } catch (error) {
      console.error(`A record of ${this.#name} can't be searched.`, error);
      return '';
    }
  }

  /** A column reads its field out of the record, so that records of any age have it. */
  #openColumns() {
    const columns = this.#database.prepare("SELECT name FROM pragma_table_xinfo('records')").all();
    const known = new Set(columns.map(({ name }) => name));
    for (const field of this.#columns) {
      if (known.has(field)) continue;
      this.#database.exec(`ALTER TABLE records ADD COLUMN "${field}" AS (${readable(field)})`);
    }
  }

  /** Those of earlier releases that nobody asks any more would only slow down each change. */
  #openIndexes(all: string[][]) {
    const wanted = new Map(all.map((fields) => [this.#indexName(fields), fields]));
    const known = this.#database
      .prepare(`SELECT name FROM sqlite_schema WHERE type = 'index' AND name GLOB ?`)
      .all(`${this.#name} [bo][yf] *`)
      .map(({ name }) => String(name));
    for (const name of known) {
      if (!wanted.delete(name)) this.#database.exec(`DROP INDEX "${name}"`);
    }
    for (const [name, fields] of wanted) {
      const columns = fields.map((field) => this.#column(field)).join(', ');
      this.#database.exec(
        `CREATE INDEX "${name}" ON records (${columns}) WHERE collection = '${this.#name}'`,
      );
    }
  }

  /** An index of columns is "by" them, one of a field without a column "of" it. */
  #indexName = (fields: string[]) =>
    `${this.#name} ${this.#columns.has(fields[0]) ? 'by' : 'of'} ${fields.join(' ')}`;

  get(id: string): T | undefined {
    const row = this.#one.get(this.#name, id);
    return row && this.#read(row);
  }

  /**
   * Some fields of the records with these ids, in this order. An index of just `id` and these fields answers,
   * so it doesn't matter how long the records are.
   */
  brief<F extends Field<T>>(ids: string[], fields: readonly F[]): (Identified & Pick<T, F>)[] {
    const index = `"${this.#indexName(['id', ...fields])}"`;
    const columns = ['id', ...fields].map((field) => `"${field}"`).join(', ');
    const rows = this.#database
      .prepare(
        `SELECT ${columns} FROM records INDEXED BY ${index}
         WHERE collection = '${this.#name}' AND id IN (SELECT value FROM json_each(?))`,
      )
      .all(JSON.stringify(ids)) as unknown as (Identified & Pick<T, F>)[];
    const known = new Map(rows.map((row) => [row.id, row]));
    return ids.map((id) => known.get(id)).filter((row) => row !== undefined);
  }

  /** The records whose fields equal those of `match`. */
  all(match: Partial<T> = {}, selection: Selection<T> = {}): T[] {
    const { latest, words, where, from = 0, count = Infinity } = selection;
    const { condition, values } = this.#where(match);
    const order = latest ? `${this.#column(latest)} DESC, rowid DESC` : 'rowid';
    const found = words ? 'AND rowid IN (SELECT rowid FROM pairs WHERE pairs MATCH ?)' : '';
    if (words) values.push(this.#queryFor(words, match));
    const part = where || count === Infinity ? [-1, 0] : [count, from];
    // Left to itself, SQLite would read and sort the whole collection.
    const isSorted = latest && !found && !Object.keys(match).length && this.#orders.has(latest);
    const index = isSorted ? `INDEXED BY "${this.#indexName([latest])}"` : '';
    const records = this.#database
      .prepare(
        `SELECT data FROM records ${index} WHERE ${condition} ${found}
         ORDER BY ${order} LIMIT ? OFFSET ?`,
      )
      .iterate(...values, ...part)
      .map((row) => this.#read(row))
      .filter((record) => record !== undefined);
    return (where ? records.filter(where).drop(from).take(count) : records).toArray();
  }

  /** The records that have most in common with a text, the closest first. `match` must name whose they are. */
  closest(text: string, match: Partial<T>, count: number): T[] {
    const query = this.#texts.queryAbout(this.#name, this.#reach(match), text);
    return this.#database
      .prepare(
        `SELECT data FROM pairs JOIN records ON records.rowid = pairs.rowid
         WHERE pairs MATCH ? ORDER BY pairs.rank LIMIT ?`,
      )
      .iterate(query, count)
      .map((row) => this.#read(row))
      .filter((record) => record !== undefined)
      .toArray();
  }

  #queryFor = (words: string, match: Partial<T>) =>
    this.#texts.queryFor(this.#name, this.#reach(match), words);

  #reach(match: Partial<T>) {
    const within = this.#search && match[this.#search.within];
    if (within === undefined) throw new Error(`${this.#name} can't be searched as a whole`);
    return String(within);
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
    return this.all(match, { count: 1 })[0];
  }

  /** Whether any of these records holds this text, such as the id of something else. */
  mentions(text: string, match: Partial<T> = {}): boolean {
    const { condition, values } = this.#where(match);
    return !!this.#database
      .prepare(`SELECT 1 FROM records WHERE ${condition} AND instr(data, ?) LIMIT 1`)
      .get(...values, text);
  }

  /** The ids of those whose field lies below a value, such as a time that has passed. An index of it and `id` answers. */
  idsBelow(field: Field<T>, value: number): string[] {
    return this.#database
      .prepare(
        `SELECT id FROM records INDEXED BY "${this.#indexName([field, 'id'])}"
         WHERE collection = '${this.#name}' AND "${field}" < ?`,
      )
      .all(value)
      .map(({ id }) => String(id));
  }

  /** The records that hold this text, wherever it stands in them. */
  mentioning(text: string): T[] {
    const written = JSON.stringify(text).slice(1, -1);
    return this.#select({
      condition: `collection = '${this.#name}' AND instr(data, ?)`,
      values: [written],
    });
  }

  /** The name of the collection is no parameter: SQLite takes an index only when it knows the name. */
  #where(match: Partial<T>) {
    const fields = Object.entries(match);
    const equals = fields.map(([field]) => ` AND ${this.#column(field)} IS ?`);
    return {
      condition: `collection = '${this.#name}'${equals.join('')}`,
      values: fields.map(([, value]) => comparable(value)),
    };
  }

  #column = (field: string) =>
    this.#columns.has(field) ? `"${field}"` : readable(field.replaceAll(/[^\w.]/g, ''));

  count(match: Partial<T> = {}): number {
    const { condition, values } = this.#where(match);
    const row = this.#database
      .prepare(`SELECT count(*) AS count FROM records WHERE ${condition}`)
      .get(...values);
    return Number(row?.count);
  }

  put(record: T): T {
    const data = JSON.stringify(record);
    this.#store.onWrite?.(data);
    this.#store.together(() => {
      this.#store.remember(this.#name, record.id);
      this.#store.write(
        `INSERT INTO records (collection, id, data) VALUES (?, ?, ?)
         ON CONFLICT (collection, id) DO UPDATE SET data = excluded.data`,
        this.#name,
        record.id,
        data,
      );
      this.textChanged(record);
    });
    this.onChange?.(record);
    return record;
  }

  /** Puts a record back as it was, unless what it can't be without has gone meanwhile. */
  restore(record: T) {
    const fields = new Map(Object.entries(record));
    const isOrphan = this.links
      .filter(({ goes }) => goes)
      .map(({ path }) => fields.get(path))
      .filter((id) => id && typeof id === 'string')
      .some((id) => !this.#store.holds(id) && !this.#store.comesBack(id));
    if (!isOrphan) this.put(record);
    // What hangs on it was put back before it.
    else this.#store.relink(this.#name, new Map([[record.id, null]]));
  }

  /** For records whose text stands elsewhere. */
  textChanged(record: T) {
    if (this.#search) this.#texts.changed(this.#name, record.id, record[this.#search.within]);
  }

  /** Changes some fields of a record that exists. */
  change(id: string, fields: Partial<T>): T {
    const record = this.get(id);
    if (!record) throw new Error(`${this.#name} has no record ${id}`);
    return this.put({ ...record, ...fields });
  }

  /** Deletes one record or several, with all that can't be without them. */
  delete(ids: string | string[]): boolean {
    return this.#delete(this.#among('id', [ids].flat())) > 0;
  }

  /** The same for the records whose fields equal those of `match`, thousands as fast as one. */
  deleteAll(match: Partial<T> = {}) {
    this.#delete(this.#where(match));
  }

  /** Deletes one that nothing names. To look for its id everywhere takes longest. */
  drop(id: string) {
    this.#delete(this.#among('id', [id]), false);
  }

  #delete({ condition, values }: Condition, isNamed = true): number {
    return this.#store.together(() => {
      const ids = this.#database
        .prepare(`SELECT id FROM records WHERE ${condition}`)
        .all(...values)
        .map(({ id }) => [String(id), null] as const);
      if (!ids.length) return 0;
      for (const [id] of ids) this.#store.remember(this.#name, id);
      const heard = this.onChange ? this.#select({ condition, values }) : [];
      const files = new Set(
        this.#database
          .prepare(`SELECT data FROM records WHERE ${condition}`)
          .iterate(...values)
          .flatMap(({ data }) => String(data).match(FILE_ID) ?? []),
      );
      if (this.#search) {
        this.#texts.deleteAll(`SELECT rowid FROM records WHERE ${condition}`, values);
      }
      if (this.#hasContents) {
        const gone = `SELECT id FROM records WHERE ${condition}`;
        this.#store.write(`DELETE FROM contents WHERE id IN (${gone})`, ...values);
      }
      this.#store.write(`DELETE FROM records WHERE ${condition}`, ...values);
      for (const record of heard) this.onChange?.(record);
      this.#store.onDelete?.(this.#name, files);
      if (isNamed) this.#store.relink(this.#name, new Map(ids));
      return ids.length;
    });
  }

  /** Follows what has become of records elsewhere, as `Store.relink` says. */
  relink(collection: string, ids: Map<string, string | null>) {
    const links = this.links.filter(({ targets }) => targets.includes(collection));
    const gone = [...ids.values()].includes(null);
    for (const link of links.filter((one) => !isInList(one))) {
      const found = this.#among(link.path, [...ids.keys()]);
      if (link.goes && gone) this.#delete(found);
      else for (const record of this.#select(found)) this.put(relinked(record, link, ids));
    }
    // Lists are read through, so all of them at once.
    const lists = links.filter(isInList);
    if (!lists.length) return;
    const within = lists.map(
      ({ path }) => `EXISTS (
        SELECT 1 FROM json_tree(CASE WHEN json_valid(data) THEN data END, '${placeOf(path.split('[]')[0])}')
        WHERE atom IN (SELECT value FROM json_each(?)))`,
    );
    const found = {
      condition: `collection = '${this.#name}' AND (${within.join(' OR ')})`,
      values: lists.map(() => JSON.stringify([...ids.keys()])),
    };
    for (const record of this.#select(found)) {
      this.put(lists.reduce((changed, link) => relinked(changed, link, ids), record));
    }
  }

  /** One after the other, each by the index: of a list SQLite thinks that it is most of the records. */
  #among = (field: string, values: string[]): Condition => ({
    condition: `rowid IN (
      SELECT records.rowid FROM (SELECT value AS named FROM json_each(?)) CROSS JOIN records
      WHERE collection = '${this.#name}' AND ${this.#column(field)} = named)`,
    values: [JSON.stringify(values)],
  });

  #select = ({ condition, values }: Condition): T[] =>
    this.#database
      .prepare(`SELECT data FROM records WHERE ${condition}`)
      .all(...values)
      .map((row) => this.#read(row))
      .filter((record) => record !== undefined);
}

/** `meta.exam_id` as SQLite addresses it. */
const placeOf = (field: string) => `$."${field.replaceAll('.', '"."')}"`;

/** A field of a record. Without the CASE one record that SQLite can't read would end the whole query. */
const readable = (field: string) =>
  `CASE WHEN json_valid(data) THEN json_extract(data, '${placeOf(field)}') END`;

/** SQLite knows no booleans: its JSON functions give 1 and 0. */
function comparable(value: unknown): SQLInputValue {
  if (typeof value === 'boolean') return value ? 1 : 0;
  return (value ?? null) as SQLInputValue;
}
