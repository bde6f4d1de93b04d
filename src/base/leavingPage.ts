import { wait } from '#base/idle.ts';

/** By then a page that began to be left has gone, or it stays: a download, or a question answered with no. */
const LONGEST = 5000;

let begunAt = -Infinity;
let gone = false;
if (typeof window !== 'undefined') {
  window.addEventListener('beforeunload', () => (begunAt = Date.now()), { capture: true });
  window.addEventListener('pagehide', () => (gone = true), { capture: true });
  window.addEventListener('pageshow', () => (gone = false), { capture: true });
}

export const isLeaving = () => gone || Date.now() < begunAt + LONGEST;

/**
 * The browser cuts off the requests of a page that is being left. That is no failure to write down
 * anywhere: only a page that stays after all hears of it.
 */
export async function unlessLeaving<Result>(work: Promise<Result>): Promise<Result> {
  try {
    return await work;
  } catch (failure) {
    while (isLeaving()) await wait(500);
    throw failure;
  }
}
