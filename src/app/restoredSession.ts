let restored: Promise<unknown> = Promise.resolve();

/** Told by the start of the client, which lets public pages begin before it has found a session. */
export const awaitSession = (applied: Promise<unknown>) => {
  restored = applied.catch(() => {});
};

/** Settles once it is known whether the page has begun with a session. */
export const sessionRestored = () => restored;
