import { latest } from '#base/latest.ts';

/** A page as services send it: the rows alone, or with what they know about the others. */
export type ListPage<Row> = Row[] | PageRecord<Row>;

interface PageRecord<Row> {
  items: Row[];
  /** How many rows there are on all pages. */
  total?: number;
  hasMore?: boolean;
  /** Where the next page begins. null: this was the last one. */
  nextCursor?: string | null;
}
type Answer<Row> = PageRecord<Row> & { isLast: boolean };

/** Which page is wanted: by its number from 1, or by the cursor that the page before gave. */
export interface PageWanted<Filter> {
  page: number;
  cursor?: string;
  filter: Filter;
}

/**
 * A list that the service sends in pages. Each row is there once, and none is passed over when
 * others went away meanwhile. `GrowingRows.svelte` shows it.
 */
export class GrowingList<Row extends { id: unknown }, Filter = unknown> {
  rows = $state.raw<Row[]>([]);
  /** Known when the service tells it. */
  total = $state<number>();
  complete = $state(false);
  loading = $state(false);
  /** Why the last page didn't come. `more` tries again: let the person ask for it. */
  failure = $state.raw<unknown>();
  /** How many pages the rows come from. */
  pages = 0;

  #read: (wanted: PageWanted<Filter>) => Promise<ListPage<Row>>;
  #filter: Filter;
  #cursor: string | undefined;
  /** The next answer is a first page and takes the place of all rows. */
  #anew = true;
  /** Removed while an answer was on its way that may still hold them. */
  #removed = new Set<unknown>();
  #newest = latest((answer: () => Promise<Answer<Row>[]>) => answer());

  constructor(read: (wanted: PageWanted<Filter>) => Promise<ListPage<Row>>, filter?: Filter) {
    this.#read = read;
    this.#filter = filter as Filter;
  }

  /** Appends the next page. Never rejects: what went wrong stands in `failure`. */
  async more() {
    if (!this.loading && (this.#anew || !this.complete)) await this.#load();
  }

  /** Starts again from the first page. The rows stay until it is there. */
  async reload() {
    this.#anew = true;
    await this.#load();
  }

  /** Another list: the rows go at once, and answers still on their way no longer count. */
  async reset(filter = this.#filter) {
    this.clear();
    this.#filter = filter;
    await this.#load();
  }

  /** Forgets everything and asks for nothing. */
  clear() {
    void this.#newest(async () => []);
    this.rows = [];
    this.total = this.failure = undefined;
    this.complete = this.loading = false;
    this.pages = 0;
    this.#anew = true;
  }

  remove(id: Row['id']) {
    this.#removed.add(id);
    const left = this.rows.filter((row) => row.id !== id);
    if (this.total && left.length < this.rows.length) this.total -= 1;
    this.rows = left;
  }

  replace(changed: Row) {
    this.rows = this.rows.map((row) => (row.id === changed.id ? changed : row));
  }

  async #load() {
    this.loading = true;
    this.failure = undefined;
    this.#removed.clear();
    try {
      const answers = await this.#newest(() => (this.#anew ? this.#first() : this.#next()));
      if (!answers) return;
      this.#take(answers);
    } catch (failure) {
      this.failure = failure ?? 'Request failed';
    }
    this.loading = false;
  }

  #take(answers: Answer<Row>[]) {
    const { total, nextCursor, isLast } = answers.at(-1)!;
    const arrived = answers
      .flatMap(({ items }) => items)
      .filter(({ id }) => !this.#removed.has(id));
    this.rows = merge(this.#anew ? [] : this.rows, arrived);
    this.total = total;
    this.complete = isLast;
    this.pages = this.#anew ? 1 : this.pages + 1;
    this.#cursor = nextCursor ?? undefined;
    this.#anew = false;
  }

  async #first() {
    const answer = await this.#ask(1);
    return [{ ...answer, isLast: answer.isLast || answer.items.length === answer.total }];
  }

  /**
   * When rows have gone away, here or elsewhere, those behind them move up, over the border between
   * two pages. So the page before is read again, and further ones until one holds a known row.
   */
  async #next() {
    const { pages, rows } = this;
    if (this.#cursor) return [await this.#ask(pages + 1, this.#cursor)];

    const known = new Set(rows.map(({ id }) => id));
    const answers = await Promise.all([this.#ask(pages), this.#ask(pages + 1)]);
    const [before, next] = answers;
    // A service that knows no pages sends everything each time.
    next.isLast ||= next.items[0].id === before.items[0]?.id;
    for (let page = pages - 1; page && !answers[0].items.some(({ id }) => known.has(id)); page -= 1)
      answers.unshift(await this.#ask(page));
    return answers;
  }

  async #ask(page: number, cursor?: string): Promise<Answer<Row>> {
    const answer = await this.#read({ page, cursor, filter: this.#filter });
    const record: PageRecord<Row> = Array.isArray(answer) ? { items: answer } : answer;
    const { items, hasMore, nextCursor } = record;
    const isLast = hasMore === false || nextCursor === null || !(nextCursor || items.length);
    return { ...record, isLast };
  }
}

/** In the order of those that arrived. Each other row stays behind the one that it stood behind. */
function merge<Row extends { id: unknown }>(rows: Row[], arrived: Row[]): Row[] {
  const groups = new Map(arrived.map((row) => [row.id, [row]]));
  const front: Row[] = [];
  let group = front;
  for (const row of rows) {
    const own = groups.get(row.id);
    if (own) group = own;
    else group.push(row);
  }
  return [front, ...groups.values()].flat();
}
