import { getConnInfo } from '@hono/node-server/conninfo';
import type { Context } from 'hono';
import { answersTo } from './hosts.ts';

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

/** Behind a web server on this machine everybody comes from it; it says last from where it was called. */
function networkOf(c: Context) {
  const { address = '' } = getConnInfo(c).remote;
  const isNear = answersTo(address.includes(':') ? `[${address}]` : address);
  const before = isNear && c.req.header('x-forwarded-for')?.split(',').at(-1)?.trim();
  return before || address;
}
