import type { MiddlewareHandler } from 'hono';
import type { Platform } from '../platform.ts';
import type { Receipt } from '../records.ts';
import { isFullDisk } from './folder.ts';
import { now, parseJson, recordOf, textOf, type Visit } from './http.ts';
import { fingerprint } from './passwords.ts';

const DAY = 86_400;

/**
 * What creates something may carry a name. Whoever sends it again because the answer got lost is answered with
 * what it has made, for a day; two at once make one. What was refused has made nothing and may be tried again.
 */
export function receipts({ receipts, store, vault }: Platform): MiddlewareHandler<Visit> {
  const running = new Map<string, Promise<void>>();

  /** Whoever has deleted what they made may make the same again. */
  const answerOf = ({ answer, created_at, made }: Receipt) =>
    created_at >= now() - DAY && (!made || store.holds(made)) && vault.open(answer);

  return async (c, next) => {
    const name = c.req.method === 'POST' && c.req.header('idempotency-key');
    if (!name || !c.var.person) return next();
    const owner = c.var.person.id;
    const id = fingerprint(`${owner} ${c.req.path} ${name}`);
    while (running.has(id)) await running.get(id);

    const known = receipts.get(id);
    const answer = known && answerOf(known);
    if (answer) return c.body(answer, 200, { 'Content-Type': 'application/json' });

    const { promise, resolve } = Promise.withResolvers<void>();
    running.set(id, promise);
    try {
      await next();
      if (!c.res.ok) return;
      const text = await c.res.clone().text();
      const [first] = [parseJson(text)].flat();
      const made = textOf(recordOf(first).id);
      receipts.put({
        id,
        owner,
        answer: vault.seal(text),
        made: store.holds(made) ? made : null,
        created_at: now(),
      });
    } catch (error) {
      // What was made is made, with or without its receipt.
      if (!isFullDisk(error)) throw error;
    } finally {
      running.delete(id);
      resolve();
    }
  };
}
