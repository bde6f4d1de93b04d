import type { AccessControlRule } from '#api/knowledge.ts';
import type { SessionUser } from '#api/session.ts';
import { asRecord, withChanges } from '#base/records.ts';

type Grants = Record<'read' | 'write', { user_ids: string[] }>;

/** A rule with both lists, whatever it came with. null stays open to everybody. */
export function wholeRule(rule: AccessControlRule): Grants | null {
  if (!rule) return null;
  return {
    read: { user_ids: rule.read?.user_ids ?? [] },
    write: { user_ids: rule.write?.user_ids ?? [] },
  };
}

/** A rule as it is by now, with the people who were added or removed here since `before`. */
export function changedRule(
  current: AccessControlRule,
  edited: AccessControlRule,
  before: AccessControlRule,
) {
  const [now, own, last] = [current, edited, before].map(wholeRule);
  return now && own && last ? withChanges(now, own, last) : own;
}

/** Everybody whom a rule names, readers first. */
export function peopleIn(rule: AccessControlRule): string[] {
  const { read, write } = wholeRule(rule) ?? {};
  return [...new Set([...(read?.user_ids ?? []), ...(write?.user_ids ?? [])])];
}

/** Puts a person into one of the lists, or takes them out of it. */
export function withPerson(
  rule: AccessControlRule,
  right: keyof Grants,
  id: string,
  isIn: boolean,
) {
  const grants = wholeRule(rule ?? {})!;
  const others = grants[right].user_ids.filter((other) => other !== id);
  return { ...grants, [right]: { user_ids: isIn ? [...others, id] : others } };
}

/** How far a person may open what they have made: to chosen people, to everybody. */
export function sharingRights(
  person: SessionUser | null | undefined,
  kind: 'knowledge' | 'models',
) {
  const rights = asRecord(person?.access?.publishing);
  const may = (right: string) => person?.role === 'admin' || rights[`${right}_${kind}`] === true;
  return { share: may('share'), sharePublic: may('publish') };
}
