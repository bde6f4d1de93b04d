import type { Context } from 'hono';
import { networkOf } from './hosts.ts';

const HOUR = 3_600_000;

/** From which networks people have opened accounts within the last hour. */
export class Newcomers {
  #all: { network: string; at: number }[] = [];

  countFrom(c: Context) {
    const network = networkOf(c);
    this.#all = this.#all.filter(({ at }) => at + HOUR > Date.now());
    return this.#all.filter((one) => one.network === network).length;
  }

  add(c: Context) {
    this.#all.push({ network: networkOf(c), at: Date.now() });
  }
}
