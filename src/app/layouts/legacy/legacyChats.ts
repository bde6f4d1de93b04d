/** Earlier releases kept chats in this database of the browser. */
const NAME = 'Chats';
const STORE = 'chats';

function settled<Result>(request: IDBRequest<Result>): Promise<Result> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
}

/** Null where there is no such database: asking for one must not create it. */
async function open(): Promise<IDBDatabase | null> {
  const request = indexedDB.open(NAME);
  request.onupgradeneeded = () => request.transaction?.abort();
  return settled(request).catch(() => null);
}

/** What is left of them, newest first. An empty database is cleared away. */
export async function readLegacyChats(): Promise<unknown[]> {
  const database = await open();
  if (!database) return [];
  try {
    const chats = await settled(
      database.transaction(STORE).objectStore(STORE).index('timestamp').getAll(),
    );
    if (!chats.length) indexedDB.deleteDatabase(NAME);
    return chats.reverse();
  } finally {
    database.close();
  }
}

export async function deleteLegacyChats(): Promise<void> {
  const database = await open();
  if (!database) return;
  const emptying = database.transaction(STORE, 'readwrite');
  emptying.objectStore(STORE).clear();
  await new Promise((resolve, reject) => {
    emptying.oncomplete = resolve;
    emptying.onabort = () => reject(emptying.error);
  });
  database.close();
  // Goes once no other tab has it open.
  indexedDB.deleteDatabase(NAME);
}
