import type { IFuseOptions } from 'fuse.js';
import { loadOnce } from '#base/loadOnce.ts';

const loadFuse = loadOnce(async () => (await import('fuse.js/min-basic')).default);

/**
 * Finds entries by a text that may be incomplete or misspelt: the best match first, equal ones in
 * their own order. Reads like any state, and renews its index only when the entries change.
 */
export class FuzzySearch<Entry> {
  #Fuse = $state.raw<Awaited<ReturnType<typeof loadFuse>>>();
  #entries: () => Entry[];
  #options: IFuseOptions<Entry>;
  #index = $derived.by(() => this.#Fuse && new this.#Fuse(this.#entries(), this.#options));

  constructor(entries: () => Entry[], options: IFuseOptions<Entry>) {
    this.#entries = entries;
    this.#options = options;
  }

  /** All entries for a blank text, and for the moment that the first search takes to load. */
  find(text: string): Entry[] {
    const wanted = text.trim();
    if (!wanted) return this.#entries();
    if (!this.#index) void this.ready();
    return this.#index?.search(wanted).map(({ item }) => item) ?? this.#entries();
  }

  /** Wait for it before acting on what was found: until then nothing is left out. */
  async ready() {
    this.#Fuse = await loadFuse().catch(() => undefined);
  }
}
