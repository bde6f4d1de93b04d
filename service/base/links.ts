import { isRecord } from '#base/records.ts';

/**
 * A field, also one within: `meta.exam_id`. Where it stands in a list, `comments[].user_id`, the entry is
 * meant and not the record; `file_ids[]` is a list of the ids themselves.
 */
export type Path<T> =
  (keyof T & string) | `${keyof T & string}.${string}` | `${keyof T & string}[]${string}`;

/** Where an id leads: the name of a collection, or of several. */
type Target = string | string[];

/** What becomes of a record when those that it names are deleted. */
export interface Links<T> {
  /** The fields that say whose it is: it goes with the person. None for what outlives people. */
  whose: Path<T>[];
  /** The fields that name what it can't be without. */
  goesWith?: { [path in Path<T>]?: Target };
  /** The fields that merely let go of an id. */
  letsGoOf?: { [path in Path<T>]?: Target };
}

/** What names a file wherever it stands, also in the address of a picture. */
export const FILE_ID = /[\da-f]{8}-(?:[\da-f]{4}-){3}[\da-f]{12}/gi;

export interface Link {
  path: string;
  targets: string[];
  goes: boolean;
}

export function linksOf<T>({ whose, goesWith = {}, letsGoOf = {} }: Links<T>): Link[] {
  const named = (fields: object, goes: boolean) =>
    Object.entries(fields).map(([path, to]) => ({ path, targets: [to].flat() as string[], goes }));
  const people = Object.fromEntries(whose.map((path) => [path, 'people']));
  return [...named(people, true), ...named(goesWith, true), ...named(letsGoOf, false)];
}

/** Lists have no index. */
export const isInList = ({ path }: Link) => path.includes('[]');

/**
 * A record with another id at the end of a link, wherever the link leads to one that `next` knows. An id for
 * which `next` has `null` is gone, and so is the entry of a list that can't be without it.
 */
export function relinked<T>(
  record: T,
  { path, targets, goes }: Link,
  next: Map<unknown, unknown>,
): T {
  // Whoever made something was somebody; anything else may never have been named.
  const nobody = targets.includes('people') ? '' : null;
  const walk = (value: unknown, [step, ...rest]: string[]): unknown => {
    if (step === undefined) return next.has(value) ? next.get(value) : value;
    if (step === '[]') {
      if (!Array.isArray(value)) return value;
      return value.map((entry) => walk(entry, rest)).filter((entry) => entry !== null);
    }
    if (!isRecord(value) || !(step in value)) return value;
    const known = value[step];
    const changed = walk(known, rest);
    if (changed === known) return value;
    if (changed !== null) return { ...value, [step]: changed };
    if (goes) return null;
    // A name that is kept beside the id goes with it.
    const { [step.replace(/_id$/, '_name')]: _name, ...others } = value;
    return { ...others, [step]: nobody };
  };
  return walk(record, path.split(/\.|(?=\[\])/)) as T;
}
