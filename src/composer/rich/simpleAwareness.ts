/*
 * Keeps a map from client id to presence state and exchanges it as JSON bytes. A local change
 * comes in through `setLocalStateField`, one from elsewhere through `applyUpdate`; both write the
 * map first and then tell the listeners, so whoever reads `getStates` on a change finds the new
 * state. The origin lets a listener tell its own page's changes ('local') from those applied.
 * Nothing is sent from here: that takes a listener that passes on the bytes of `encodeUpdate`.
 */
import type * as Y from 'yjs';

export type PresenceState = Record<string, unknown>;

interface Change {
  added: number[];
  updated: number[];
  removed: number[];
}
type Hear = (change: Change, origin: unknown) => void;

/** Who writes in a document, and where: the state of each page under its client id. */
export class SimpleAwareness {
  readonly doc: Y.Doc;
  readonly clientID: number;
  #states = new Map<number, PresenceState>();
  #listeners: Hear[] = [];

  constructor(doc: Y.Doc) {
    this.doc = doc;
    this.clientID = doc.clientID || Math.floor(Math.random() * 0xffff_ffff);
    this.#states.set(this.clientID, {});
  }

  on(event: string, listener: Hear) {
    if (event === 'change') this.#listeners.push(listener);
  }

  off(event: string, listener: Hear) {
    const place = event === 'change' ? this.#listeners.indexOf(listener) : -1;
    if (place >= 0) this.#listeners.splice(place, 1);
  }

  getLocalState = () => this.#states.get(this.clientID) ?? null;
  /**
   * The live map, not a copy: writing to it changes the presence without any listener hearing of
   * it.
   */
  getStates = () => this.#states;

  setLocalStateField(field: string, value: unknown) {
    // A new object each time, so a state handed out earlier keeps its fields. Spreading `null`
    // gives nothing, so a local state that was removed begins again with this one field.
    this.#states.set(this.clientID, { ...this.getLocalState(), [field]: value });
    this.#tell({ updated: [this.clientID] }, 'local');
  }

  /** The states as JSON. */
  encodeUpdate(clients = [...this.#states.keys()]): Uint8Array {
    const known = clients.filter((client) => this.#states.has(client));
    const states = known.map((client) => [client, this.#states.get(client)]);
    // Keys of an object are strings: client 7 is written as "7", and `applyUpdate` makes a number
    // of it again.
    return new TextEncoder().encode(JSON.stringify(Object.fromEntries(states)));
  }

  /** Takes over what others show. `null` stands for a page that has gone. */
  applyUpdate(bytes: Uint8Array, origin: unknown) {
    let states: Record<string, PresenceState | null>;
    try {
      // `fatal` makes broken UTF-8 throw like broken JSON does, so either is dropped before the
      // map is touched.
      states = JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(bytes));
    } catch (error) {
      console.warn('SimpleAwareness: Could not decode update:', error);
      return;
    }
    const change: Change = { added: [], updated: [], removed: [] };
    for (const [name, state] of Object.entries(states)) {
      const client = Number(name);
      if (state) this.#states.set(client, state);
      else this.#states.delete(client);
      // A client seen for the first time counts as updated too, so listeners find newcomers there.
      change[state ? 'updated' : 'removed'].push(client);
    }
    this.#tell(change, origin);
  }

  #tell(change: Partial<Change>, origin: unknown) {
    for (const hear of this.#listeners)
      hear({ added: [], updated: [], removed: [], ...change }, origin);
  }
}
