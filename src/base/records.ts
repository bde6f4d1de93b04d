export type UnknownRecord = Record<string, unknown>;

export function isRecord(value: unknown): value is UnknownRecord {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** The value when it is a record, else an empty one. */
export function asRecord(value: unknown): UnknownRecord {
  return isRecord(value) ? value : {};
}

export const isSame = (one: unknown, other: unknown) =>
  JSON.stringify(one) === JSON.stringify(other);

/** The fields that differ from those of `before`. An empty field is the same as none. */
export function changesIn<T extends object>(edited: T, before: unknown): Partial<T> {
  const known = asRecord(before);
  const changes = Object.entries(edited).filter(
    ([name, value]) => !isSame(value ?? '', known[name] ?? ''),
  );
  return Object.fromEntries(changes) as Partial<T>;
}

const isTextList = (value: unknown): value is string[] =>
  Array.isArray(value) && value.every((entry) => typeof entry === 'string');

/** Who was added or removed since `before` is so in the list as it is by now, too. */
function withEntries(current: string[], edited: string[], before: string[]): string[] {
  const kept = edited.filter((entry) => current.includes(entry) || !before.includes(entry));
  const others = current.filter((entry) => !before.includes(entry) && !edited.includes(entry));
  return [...kept, ...others];
}

/**
 * The record as it is by now, with what has been changed in a form since `before`. Of the records within it
 * only the changed fields count, too, and of lists of names or ids the changed entries.
 */
export function withChanges<T extends object>(current: T, edited: T, before: T): T {
  const [known, form, old] = [current, edited, before].map(asRecord);
  const result = { ...known };
  for (const name of new Set([...Object.keys(form), ...Object.keys(old)])) {
    const [now, value, last] = [known[name], form[name], old[name]];
    if (isSame(value, last)) continue;
    if (value === undefined) delete result[name];
    else if (isTextList(now) && isTextList(value) && isTextList(last))
      result[name] = withEntries(now, value, last);
    else if (isRecord(now) && isRecord(value) && isRecord(last))
      result[name] = withChanges(now, value, last);
    else result[name] = value;
  }
  return result as T;
}

/** Reads a JSON text; an absent or damaged one gives the fallback. */
export function parseJson<Fallback>(text: string | null | undefined, fallback: Fallback): unknown {
  if (!text) return fallback;
  try {
    return JSON.parse(text);
  } catch {
    return fallback;
  }
}
