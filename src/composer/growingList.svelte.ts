/** A list that grows page by page, until a page is empty. */
export class GrowingList<Row> {
  rows = $state.raw<Row[]>([]);
  complete = $state(false);
  #read: (page: number) => Promise<Row[]>;
  #page = 1;

  constructor(read: (page: number) => Promise<Row[]>) {
    this.#read = read;
  }

  /** A page that can't be read is asked for again the next time. */
  more = async () => {
    const rows = await this.#read(this.#page);
    this.#page += 1;
    this.complete = rows.length === 0;
    this.rows = [...this.rows, ...rows];
  };
}
