import type { SessionUser } from '#api/session.ts';
import { asRecord } from '#base/records.ts';

type Person = SessionUser | null | undefined;

const rights = (person: Person) => asRecord(person?.access?.conversation);

/** Every new chat of this person is temporary. This rule wins over all others. */
export function mustChatTemporarily(person: Person): boolean {
  return person?.role !== 'admin' && rights(person).force_private_sessions === true;
}

/** The person may choose a temporary chat; so everyone may who isn't expressly kept from it. */
export function mayChatTemporarily(person: Person): boolean {
  return person?.role === 'admin' || rights(person).private_sessions !== false;
}
