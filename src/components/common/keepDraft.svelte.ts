import { onDestroy, untrack } from 'svelte';
import { STORAGE_KEYS } from '#app/storageKeys.ts';
import { sessionStore } from '#base/browserStorage.ts';
import { parseJson } from '#base/records.ts';

/** Fields that nobody may find written down. */
const SECRET = /password|secret|token$|(^|_)key$/i;
/** Forms that went with words in them, each with how it is let go. */
const left = new Map<string, () => void>();
/** The key of a row is a number, and no secret. */
const withoutSecrets = (name: string, value: unknown) =>
  SECRET.test(name) && typeof value !== 'number' ? undefined : value;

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
    left.get(key)?.();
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
  // A form may go while its words are being sent. They are forgotten when they have arrived.
  onDestroy(() =>
    queueMicrotask(() => {
      if (keyNow() !== key || isWaiting) return;
      if (!read()) return sessionStore.remove(key);
      const letGo = $effect.root(() => {
        $effect(() => {
          // A form that turned to another one has other words, and keeps these.
          const isOther = keyNow() !== key;
          if (!isOther && read()) return;
          if (!isOther) sessionStore.remove(key);
          left.get(key)?.();
        });
      });
      left.set(key, () => {
        left.delete(key);
        letGo();
      });
    }),
  );
}
