import { Hono } from 'hono';
import type { Platform } from '../platform.ts';

/** What browser tests can't bring about from outside. Open only on demand. */
export function control({ codes }: Platform) {
  return new Hono().get('/codes', (c) => c.json(codes.recent()));
}
