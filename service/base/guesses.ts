import type { Context } from 'hono';
import { refuse } from './http.ts';

/** Seconds to wait after so many wrong guesses in a row. */
type Pause = (wrong: number) => number;

/** Five slips are free; then the wait doubles up to a minute, so that nobody locks a classmate out. */
export const PASSWORD: Pause = (wrong) => (wrong < 5 ? 0 : Math.min(60, 2 ** (wrong - 4)));

/** Six digits bear a few guesses an hour. */
export const CODE: Pause = (wrong) => (wrong < 10 ? 0 : 3600);

const FORGOTTEN_AFTER = 3_600_000;

/**
 * How often somebody guessed at what only one person knows. It counts for that person's address or
 * number, whether an account is there or not, and never for a network: a whole school shares one.
 */
export class Guesses {
  #wrong = new Map<string, { count: number; at: number; until: number }>();

  /** Call it before a guess is looked at, so that a hundred at once count, too; `clear` after a right one. */
  count(c: Context, target: string, pause = PASSWORD) {
    const now = Date.now();
    for (const [old, { at }] of this.#wrong) {
      if (now - at < FORGOTTEN_AFTER) break;
      this.#wrong.delete(old);
    }
    const { count, until } = this.#wrong.get(target) ?? { count: 0, until: 0 };
    if (until > now) tooSoon(c, Math.ceil((until - now) / 1000));
    // The oldest stays first.
    this.#wrong.delete(target);
    this.#wrong.set(target, { count: count + 1, at: now, until: now + pause(count + 1) * 1000 });
  }

  /** Who was right has not guessed, but what was wrong before still counts: one right code tells nothing of others. */
  takeBack(target: string) {
    const known = this.#wrong.get(target);
    if (known) this.#wrong.set(target, { ...known, count: known.count - 1, until: 0 });
  }

  clear(target: string) {
    this.#wrong.delete(target);
  }
}

function tooSoon(c: Context, seconds: number): never {
  const minutes = Math.ceil(seconds / 60);
  return refuse(
    c,
    429,
    `试了太多次，请在 ${seconds > 60 ? `${minutes} 分钟` : `${seconds} 秒`}后重试。`,
    `Too many attempts. Try again in ${seconds > 60 ? `${minutes} min` : `${seconds} s`}.`,
  );
}
