import { get } from 'svelte/store';
import { SvelteMap } from 'svelte/reactivity';
import { onSessionEnd } from '#app/endSession.ts';
import { storeOf } from '#app/personalStore.ts';
import { user } from '#app/stores.ts';
import { parseJson } from '#base/records.ts';

interface TypedAnswer {
  text: string;
  /** What was handed in when it was begun: the words that its person has seen. */
  over: string;
  /** The classroom and its task, for the day when they are out of the person's reach. */
  room: string;
  title: string;
}
const typed = new SvelteMap<string, TypedAnswer | undefined>();
onSessionEnd(() => typed.clear());

/** Homework takes more than one evening: unlike other drafts it stays when the browser is closed. */
const store = () => storeOf(get(user)?.id);
const PREFIX = 'homework-';
const nameOf = (assignmentId: string) => PREFIX + assignmentId;

/** What somebody has written for an assignment and not handed in yet. */
export const typedAnswers = {
  get: (assignmentId: string) =>
    typed.get(assignmentId) ??
    (parseJson(store().read(nameOf(assignmentId)), null) as TypedAnswer | null),
  set(assignmentId: string, answer: TypedAnswer) {
    typed.set(assignmentId, answer);
    store().write(nameOf(assignmentId), JSON.stringify(answer));
  },
  /** All of one classroom. */
  of: (room: string) =>
    store()
      .names()
      .filter((name) => name.startsWith(PREFIX))
      .flatMap((name) => (parseJson(store().read(name), null) as TypedAnswer | null) ?? [])
      .filter((answer) => answer.room === room && answer.text.trim()),
  delete(assignmentId: string) {
    store().remove(nameOf(assignmentId));
    // Whoever reads words that only the device has kept hears of a change of this map alone.
    typed.set(assignmentId, undefined);
    typed.delete(assignmentId);
  },
};
