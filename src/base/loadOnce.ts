import { runWhenIdle, wait } from '#base/idle.ts';

/**
 * One shared load for all callers. A failed load is forgotten, so that the next call tries again.
 * `loaded` has what came, for whoever can't wait.
 */
export function loadOnce<Loaded>(
  load: () => Promise<Loaded>,
): (() => Promise<Loaded>) & { readonly loaded?: Loaded } {
  let pending: Promise<Loaded> | undefined;
  const once = Object.assign(
    () => {
      pending ??= load().then(
        (loaded) => (once.loaded = loaded),
        (error) => {
          pending = undefined;
          throw error;
        },
      );
      return pending;
    },
    { loaded: undefined as Loaded | undefined },
  );
  return once;
}

/**
 * Loads in a quiet moment what somebody may want next: they find it there, also offline. Gives what calls it off.
 */
export const loadWhenQuiet = (...loads: (() => Promise<unknown>)[]) =>
  runWhenIdle(() => {
    for (const load of loads) load().catch(() => {});
  }, 4000);

const RETRY_AFTER = 3000;

/** For what has to arrive, however long there is no connection. */
export async function loadAtLast<Loaded>(load: () => Promise<Loaded>): Promise<Loaded> {
  for (;;) {
    try {
      return await load();
    } catch {
      await wait(RETRY_AFTER);
    }
  }
}
