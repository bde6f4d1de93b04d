import { get, readonly, writable } from 'svelte/store';
import { toErrorMessage } from '#api/errorText.ts';
import { isGone } from '#api/failure.ts';
import { cancelDeferredCommit, scheduleDeferredCommit } from '#app/deferredCommits.ts';
import { onSessionEnd } from '#app/endSession.ts';
import { dismissToast, toast } from '#components/common/toast.ts';
import { i18n } from '#locales/i18n.ts';

export interface Deletion {
  /** What is deleted, by kind and id: `chat:42`. An id that may come back can't be used. */
  key: string;
  /** `Chat deleted` */
  message: string;
  /** Deletes it on the service. */
  commit: () => Promise<unknown>;
  /** What a failure says that has no text of its own: `Failed to delete chat`. */
  failure: string;
  /** After it is gone from the service. */
  onCommit?: () => void;
  /** After it came back, because it was undone or couldn't be deleted. */
  onRestore?: () => void;
}

const deletions = writable<ReadonlyMap<string, Deletion>>(new Map());
onSessionEnd(() => deletions.set(new Map()));

/**
 * All that is being deleted or gone, by key. Every list leaves it out, also when an answer from
 * before the deletion arrives late: `rows.filter(({ id }) => !$deleted.has(`task:${id}`))`.
 */
export const deleted = readonly(deletions);

function restore(key: string) {
  const deletion = get(deletions).get(key);
  deletions.update((all) => new Map([...all].filter(([other]) => other !== key)));
  deletion?.onRestore?.();
}

/**
 * Takes something out of every list at once, and deletes it 5 seconds later or when the page changes.
 * Until then, and no longer, a message offers to undo it.
 */
export function deleteWithUndo(deletion: Deletion) {
  const { key, message, commit, failure, onCommit } = deletion;
  deletions.update((all) => new Map(all).set(key, deletion));
  scheduleDeferredCommit(key, async () => {
    dismissToast(key);
    try {
      await commit();
    } catch (error) {
      // Whoever deleted it first has done the same.
      if (!isGone(error)) {
        restore(key);
        return toast.error(toErrorMessage(error, failure));
      }
    }
    onCommit?.();
  });
  toast.success(message, {
    id: key,
    // It goes with the deletion, wherever pointer and focus are.
    duration: Infinity,
    action: { label: get(i18n).t('Undo'), onClick: () => undoDeletion(key) },
  });
}

/** Takes a deletion back. False when it is too late, or when there is none. */
export function undoDeletion(key: string): boolean {
  if (!cancelDeferredCommit(key)) return false;
  dismissToast(key);
  restore(key);
  return true;
}
