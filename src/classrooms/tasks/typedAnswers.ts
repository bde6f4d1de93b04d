import { SvelteMap } from 'svelte/reactivity';
import { onSessionEnd } from '#app/endSession.ts';
import { STORAGE_KEYS } from '#app/storageKeys.ts';
import { sessionStore } from '#base/browserStorage.ts';

const typed = new SvelteMap<string, string>();
onSessionEnd(() => typed.clear());

/** Kept like the drafts of chats: it survives a reload, and waits for its person when the session ends. */
const keyOf = (assignmentId: string) => `${STORAGE_KEYS.draft}-assignment-${assignmentId}`;

/** What somebody has written for an assignment and not handed in yet. */
export const typedAnswers = {
  get: (assignmentId: string) => typed.get(assignmentId) ?? sessionStore.read(keyOf(assignmentId)),
  set(assignmentId: string, text: string) {
    typed.set(assignmentId, text);
    sessionStore.write(keyOf(assignmentId), text);
  },
  delete(assignmentId: string) {
    sessionStore.remove(keyOf(assignmentId));
    typed.delete(assignmentId);
  },
};
