import { SvelteMap } from 'svelte/reactivity';
import { onSessionEnd } from '#app/endSession.ts';
import { STORAGE_KEYS } from '#app/storageKeys.ts';
import { sessionStore } from '#base/browserStorage.ts';
import { parseJson } from '#base/records.ts';

interface TypedAnswer {
  text: string;
  /** What was handed in when it was begun: the words that its person has seen. */
  over: string;
}
const typed = new SvelteMap<string, TypedAnswer>();
onSessionEnd(() => typed.clear());

/** Kept like the drafts of chats: it survives a reload, and waits for its person when the session ends. */
const keyOf = (assignmentId: string) => `${STORAGE_KEYS.draft}-assignment-${assignmentId}`;

/** What somebody has written for an assignment and not handed in yet. */
export const typedAnswers = {
  get: (assignmentId: string) =>
    typed.get(assignmentId) ??
    (parseJson(sessionStore.read(keyOf(assignmentId)), null) as TypedAnswer | null),
  set(assignmentId: string, answer: TypedAnswer) {
    typed.set(assignmentId, answer);
    sessionStore.write(keyOf(assignmentId), JSON.stringify(answer));
  },
  delete(assignmentId: string) {
    sessionStore.remove(keyOf(assignmentId));
    typed.delete(assignmentId);
  },
};
