import { asRecord } from '#base/records.ts';

export const isSame = (one: unknown, other: unknown) =>
  JSON.stringify(one) === JSON.stringify(other);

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
  const before = asRecord(loaded);
  const changes = Object.entries(edited).filter(([name, value]) => !isSame(value, before[name]));
  const sent = { ...(await read()), ...Object.fromEntries(changes) };
  const stored = await write(sent);
  if (!stored) throw new Error();
  const known = Object.entries(asRecord(stored)).filter(([name]) => name in sent);
  return { ...sent, ...Object.fromEntries(known) } as T;
}
