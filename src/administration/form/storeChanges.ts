import { asRecord, changesIn } from '#base/records.ts';

interface Change<T> {
  /** What the form holds. */
  edited: T;
  /** What it held when it was loaded. */
  loaded: T;
  read: () => Promise<T>;
  write: (record: T) => Promise<unknown>;
}

/**
 * Stores the whole record with what was changed in the form. The rest is as it is by now: another administrator
 * may have saved since the form was loaded. Answers what is stored then.
 */
export async function storeChanges<T extends object>({ edited, loaded, read, write }: Change<T>) {
  const sent = { ...(await read()), ...changesIn(edited, loaded) };
  const stored = await write(sent);
  if (!stored) throw new Error();
  const known = Object.entries(asRecord(stored)).filter(([name]) => name in sent);
  return { ...sent, ...Object.fromEntries(known) } as T;
}
