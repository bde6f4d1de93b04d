interface PendingCommit {
  timer: ReturnType<typeof setTimeout>;
  commit: () => unknown;
}

const pending = new Map<string, PendingCommit>();

/** A commit that fails, at once or later, tells about it itself; the others still run. */
async function run({ timer, commit }: PendingCommit) {
  clearTimeout(timer);
  try {
    await commit();
  } catch (error) {
    reportError(error);
  }
}

/** Carries an action out after a delay, so that it can be undone until then. */
export function scheduleDeferredCommit(key: string, commit: () => unknown, delay = 5000) {
  cancelDeferredCommit(key);
  const timer = setTimeout(() => {
    const entry = pending.get(key);
    pending.delete(key);
    if (entry) void run(entry);
  }, delay);
  pending.set(key, { timer, commit });
}

/** The undo: true when the action was still pending. */
export function cancelDeferredCommit(key: string): boolean {
  clearTimeout(pending.get(key)?.timer);
  return pending.delete(key);
}

/** Carries out everything that is pending, in the order in which it was scheduled. */
export async function flushDeferredCommits() {
  const entries = [...pending.values()];
  pending.clear();
  await Promise.all(entries.map(run));
}

// Requests that a leaving page sends are kept alive by the request core.
if (typeof window !== 'undefined') window.addEventListener('pagehide', flushDeferredCommits);
