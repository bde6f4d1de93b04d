/*
 * Carries out what a person does with moments and comments: it calls the store, turns failures
 * into toasts and holds what the view needs meanwhile. Store calls run through `attempt`, so a
 * failed one ends in a toast and not in a rejection. The comment target decides which unsent text
 * `words` reads and writes, and `remove` does nothing until `askToDelete` has named something.
 */
import { get } from 'svelte/store';
import type { MomentReplyTarget } from '#api/moments.ts';
import { motionDuration } from '#app/motion.ts';
import { wait } from '#base/idle.ts';
import { textKey } from '#base/textKey.ts';
import { localizeMomentsError } from '#community/momentsErrors.ts';
import { momentsStore } from '#community/momentsStore.ts';
import { keepDraft } from '#components/common/keepDraft.svelte.ts';
import { toast } from '#components/common/toast.ts';
import { i18n } from '#locales/i18n.ts';

interface CommentTarget {
  momentId: string;
  /** The comment that is answered. */
  replyTo?: MomentReplyTarget;
}

/** Tells of a failure; the answer is whether there was none. */
export async function attempt(action: () => Promise<unknown>, failure: string): Promise<boolean> {
  try {
    await action();
    return true;
  } catch (error) {
    toast.error(localizeMomentsError(error, get(i18n).t, failure));
    return false;
  }
}

/** All that people do with moments, wherever these are listed. */
export class MomentActions {
  commentTarget = $state.raw<CommentTarget>();
  deleteTarget = $state.raw<{ momentId: string; commentId?: string }>();
  /** Cards on their way out. */
  deleting = $state.raw<string[]>([]);
  /** What was typed for each target and has not been sent. */
  #unsent = $state<Record<string, string>>({});
  #liking = new Set<string>();

  constructor() {
    keepDraft(
      'comments',
      () => Object.keys(this.#unsent).length > 0 && this.#unsent,
      (kept) => (this.#unsent = kept),
    );
  }

  readonly like = async ({ momentId }: { momentId: string }) => {
    // The store picks like or unlike by the likes it knows, so a second press before the answer
    // would only send the same call again.
    if (this.#liking.has(momentId)) return;
    this.#liking.add(momentId);
    await attempt(() => momentsStore.toggleLike(momentId), textKey('Moments - Action failed'));
    this.#liking.delete(momentId);
  };

  readonly edit = async ({ momentId, content }: { momentId: string; content: string }) => {
    const isSaved = await attempt(
      () => momentsStore.updateMoment(momentId, { content }),
      textKey('Moments - Edit failed'),
    );
    if (isSaved) toast.success(textKey('Moments - Updated'));
    return isSaved;
  };

  readonly beginComment = (target: CommentTarget) => (this.commentTarget = target);
  readonly endComment = () => (this.commentTarget = undefined);

  get words() {
    return this.#unsent[keyOf(this.commentTarget)] ?? '';
  }
  set words(text: string) {
    const key = keyOf(this.commentTarget);
    // Emptied text takes its key along, so that the constructor's getter gives false once nothing
    // is left unsent.
    if (text) this.#unsent[key] = text;
    else delete this.#unsent[key];
  }

  readonly comment = async ({ content }: { content: string }) => {
    // Held here because the person may open another target while the call is under way.
    const target = this.commentTarget;
    if (!target) return;
    await attempt(async () => {
      const { momentId, replyTo } = target;
      // Null means there were only blanks: nothing was sent, so the words and the target stay.
      if (!(await momentsStore.addComment(momentId, content, replyTo))) return;
      delete this.#unsent[keyOf(target)];
      // Comparing by identity works because the raw state keeps the very object it was given.
      if (this.commentTarget === target) this.endComment();
      toast.success(textKey('Moments - Comment posted'));
    }, textKey('Moments - Comment failed'));
  };

  readonly askToDelete = (target: { momentId: string; commentId?: string }) =>
    (this.deleteTarget = target);
  readonly keep = () => (this.deleteTarget = undefined);

  readonly remove = async () => {
    if (!this.deleteTarget) return;
    // Read out first, as `keep` clears the target before the moment is deleted.
    const { momentId, commentId } = this.deleteTarget;
    const failure = textKey('Moments - Delete failed');
    if (commentId) {
      const isGone = await attempt(() => momentsStore.deleteComment(momentId, commentId), failure);
      if (isGone) toast.success(textKey('Moments - Deleted'));
      return this.keep();
    }
    // The card is marked and given time to leave before the call, since the store drops the moment
    // as soon as it is deleted.
    this.deleting = [...this.deleting, momentId];
    this.keep();
    await wait(motionDuration(300));
    const isGone = await attempt(() => momentsStore.deleteMoment(momentId), failure);
    if (isGone) toast.success(textKey('Moments - Deleted'));
    // This runs after a failure too, so a card that could not be deleted is no longer on its way
    // out.
    this.deleting = this.deleting.filter((id) => id !== momentId);
  };
}

/**
 * A reply to c2 in m1 has the key "m1 c2", a plain comment "m1 " and no target at all a single
 * space.
 */
const keyOf = ({ momentId, replyTo }: CommentTarget = { momentId: '' }) =>
  `${momentId} ${replyTo?.id ?? ''}`;
