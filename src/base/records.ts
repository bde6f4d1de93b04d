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

/** Reads a JSON text; an absent or damaged one gives the fallback. */
export function parseJson<Fallback>(text: string | null | undefined, fallback: Fallback): unknown {
  if (!text) return fallback;
  try {
    return JSON.parse(text);
  } catch {
    return fallback;
  }
}
