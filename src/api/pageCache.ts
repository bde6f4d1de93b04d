import { sessionStore } from '#base/browserStorage.ts';
import { parseJson } from '#base/records.ts';

// A page shows what it showed last in this tab, and refreshes it meanwhile.

const PREFIX = 'tn.pagecache.';
const memory = new Map<string, unknown>();
const loads = new Map<string, Promise<unknown>>();

/** undefined when nothing is cached. */
export function readPageCache<Data>(key: string): Data | undefined {
  if (!memory.has(key)) {
    const stored = parseJson(sessionStore.read(PREFIX + key), undefined);
    if (stored === undefined) return undefined;
    memory.set(key, stored);
  }
  return memory.get(key) as Data;
}

export function writePageCache(key: string, data: unknown) {
  memory.set(key, data);
  // A copy that cannot be renewed would show old data after a reload.
  if (!sessionStore.write(PREFIX + key, JSON.stringify(data))) sessionStore.remove(PREFIX + key);
}

/** Loads and caches the data. Whoever asks meanwhile shares the load. */
export function loadPageCache<Data>(key: string, load: () => Promise<Data>): Promise<Data> {
  const running = loads.get(key) as Promise<Data> | undefined;
  if (running) return running;

  // Once the cache has been cleared, the data belong to a session that is over.
  const isCurrent = () => loads.get(key) === loading;
  const loading = load()
    .then((data) => {
      if (isCurrent()) writePageCache(key, data);
      return data;
    })
    .finally(() => isCurrent() && loads.delete(key));
  loads.set(key, loading);
  return loading;
}

export function clearPageCache() {
  memory.clear();
  loads.clear();
  for (const key of sessionStore.keys()) if (key.startsWith(PREFIX)) sessionStore.remove(key);
}
