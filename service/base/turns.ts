import type { MiddlewareHandler } from 'hono';
import { networkOf } from './hosts.ts';
import type { Visit } from './http.ts';

interface Line {
  running: number;
  waiting: (() => void)[];
}

/** Work that waits for its turn: so much of it runs at once, so much for each person, and people alternate. */
export class Turns {
  readonly #atOnce: number;
  readonly #each: number;
  readonly #lines = new Map<string, Line>();
  #running = 0;

  constructor({ atOnce = Infinity, each = Infinity }) {
    this.#atOnce = atOnce;
    this.#each = each;
  }

  /** Comes when it is this person's turn, with what ends it. Whoever stops before leaves the line. */
  async take(whose: string, stop?: AbortSignal): Promise<() => void> {
    stop?.throwIfAborted();
    const line = this.#lines.get(whose) ?? { running: 0, waiting: [] };
    this.#lines.set(whose, line);
    await new Promise<void>((begin, leave) => {
      line.waiting.push(begin);
      stop?.addEventListener('abort', () => {
        line.waiting = line.waiting.filter((other) => other !== begin);
        leave(stop.reason);
      });
      this.#goOn();
    });
    let isOver = false;
    return () => {
      if (isOver) return;
      isOver = true;
      // What has arrived from others meanwhile comes first.
      setImmediate(() => {
        line.running -= 1;
        this.#running -= 1;
        if (!line.running && !line.waiting.length) this.#lines.delete(whose);
        this.#goOn();
      });
    };
  }

  #goOn() {
    while (this.#running < this.#atOnce) {
      const next = this.#lines
        .entries()
        .find(([, { running, waiting }]) => waiting.length && running < this.#each);
      if (!next) return;
      const [whose, line] = next;
      // Whoever has had a turn goes behind the others.
      this.#lines.delete(whose);
      this.#lines.set(whose, line);
      line.running += 1;
      this.#running += 1;
      line.waiting.shift()!();
    }
  }
}

/** More of them at once help no page; a loop of somebody's own waits for itself. */
const REQUESTS_EACH = 4;
/** What takes longer waits for a model or for an upload, and keeps nobody. */
const PATIENCE = 250;

/** Each person's requests take turns with those of others. Visitors count by their network. */
export function inTurn(): MiddlewareHandler<Visit> {
  const turns = new Turns({ each: REQUESTS_EACH });
  return async (c, next) => {
    const end = await turns.take(c.var.person?.id ?? networkOf(c));
    const limit = setTimeout(end, PATIENCE);
    try {
      await next();
    } finally {
      clearTimeout(limit);
      end();
    }
  };
}
