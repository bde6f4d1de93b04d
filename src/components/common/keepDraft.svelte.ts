import { onDestroy, untrack } from 'svelte';
import { STORAGE_KEYS } from '#app/storageKeys.ts';
import { sessionStore } from '#base/browserStorage.ts';
import { parseJson } from '#base/records.ts';

/** Fields that nobody may find written down. */
const SECRET = /password|secret|token$|(^|_)key$/i;
const withoutSecrets = (name: string, value: unknown) => (SECRET.test(name) ? undefined : value);

/**
 * What somebody has typed into a form outlives the page, a reload and an ended session, for that person
 * alone. Called while a component starts, whose fields `restore` fills.
 */
export function keepDraft<Draft>(
  /** Says what the words are for, such as `notice-${classroomId}`. A function where a form can turn to another one. */
  name: string | (() => string),
  /** The words to keep; nothing once they are sent, or where nothing has been typed. */
  read: () => Draft | '' | false | null | undefined,
  restore: (draft: Draft) => void,
) {
  const keyNow = () => `${STORAGE_KEYS.draft}-form-${typeof name === 'string' ? name : name()}`;
  let key: string;
  // What the form changes may still be on its way.
  let isWaiting: boolean;
  const open = () => {
    key = keyNow();
    const kept = parseJson(sessionStore.read(key), null) as Draft | null;
    if (kept) restore(kept);
    isWaiting = kept !== null;
  };
  untrack(open);
  $effect(() => {
    if (keyNow() !== key) untrack(open);
    const draft = read();
    if (draft) sessionStore.write(key, JSON.stringify(draft, withoutSecrets));
    else if (!isWaiting) sessionStore.remove(key);
    if (draft) isWaiting = false;
  });
  // A form that is sent may go before its effects run, and those that go still see what was.
  onDestroy(() =>
    queueMicrotask(() => {
      if (keyNow() === key && !isWaiting && !read()) sessionStore.remove(key);
    }),
  );
}
