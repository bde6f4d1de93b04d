import { getConnInfo } from '@hono/node-server/conninfo';
import type { Context } from 'hono';
import type { Options } from '../platform.ts';

/**
 * Whether the service answers under this name. A foreign page can give its own name this machine's address;
 * its requests then arrive under that name and get nothing.
 */
export function answersTo(host: string | undefined, more: string[] = []) {
  const name = URL.parse(`http://${host}`)?.hostname ?? '';
  return /^(localhost|.+\.localhost|127\.[\d.]+|\[::1\])$/.test(name) || more.includes(name);
}

/** Whether it has a name that leads to it from other machines. */
export const isForOthers = ({ hosts = [] }: Options) => !hosts.every((name) => answersTo(name));

/** Where the pages of the phone's app come from, on Android and on iOS. */
const APP_ORIGINS = ['https://localhost', 'capacitor://localhost'];

/** Pages from here may read what the service answers; the browser keeps it from those of all other sites. */
export const originsOf = ({ origins = [] }: Options) => [...APP_ORIGINS, ...origins];

/** Behind a web server on this machine everybody comes from it; it says last from where it was called. */
export function networkOf(c: Context) {
  const { address = '' } = getConnInfo(c).remote;
  const isNear = answersTo(address.includes(':') ? `[${address}]` : address);
  const before = isNear && c.req.header('x-forwarded-for')?.split(',').at(-1)?.trim();
  return before || address;
}

/** Whether the browser is connected by TLS. Only a web server before this one can know. */
export const isEncrypted = (c: Context, { proxy }: Options) =>
  proxy === true && /^https\b/i.test(c.req.header('x-forwarded-proto') ?? '');
