/*
 * Starts a cleanup job on the server, asks after it until it ends, and then shows what was found
 * as a preview or reloads the wrongbook when the job has saved it. The job's id is kept per
 * wrongbook, so that a later visit can resume it. Both start and resume lead through #finish into
 * #follow, and a completed job ends in #take. The progress text doubles as the running flag, so it
 * must be set before waiting and emptied at the end.
 */
import { get } from 'svelte/store';
import { SvelteSet } from 'svelte/reactivity';
import { isGone } from '#api/failure.ts';
import {
  getWrongbookChatExtractionJob,
  saveWrongbookExtractedItems,
  startWrongbookChatExtraction,
  type WrongbookExtraction,
  type WrongbookExtractionJob,
} from '#api/wrongbook.ts';
import { wait } from '#base/idle.ts';
import { asRecord, isRecord, type UnknownRecord } from '#base/records.ts';
import { textKey } from '#base/textKey.ts';
import { i18n } from '#locales/i18n.ts';
import { type CleanupJob, forgetJob, keepJob, keptJob } from '#wrongbook/cleanupJob.ts';
import { chatHasContent } from '#wrongbook/record/chats.ts';
import { skippedText } from '#wrongbook/record/duplicates.ts';
import { formatTokenUsage } from '#wrongbook/record/tokenUsage.ts';
import type { WrongbookDetail } from '#wrongbook/wrongbookDetail.svelte.ts';

/**
 * Half an hour, counted from when this page began to follow the job; a resumed job gets the full
 * time again.
 */
const LONGEST = 30 * 60_000;
/**
 * Milliseconds between two questions about the job.
 */
const PAUSE = 2500;
const FAILED = textKey('AI cleanup failed. Please try again later.');
const NONE = textKey(
  'No mistakes were found. If there are some, choose another model or add them yourself.',
);

export type CleanupScope = 'current' | 'selected' | 'all';

interface ChatResult extends UnknownRecord {
  chat_id?: string;
  chat_title?: string;
}

/**
 * Results come from outside: anything but an array counts as empty, and entries that are not
 * records are dropped.
 */
const listOf = (list: unknown) => (Array.isArray(list) ? list.filter(isRecord) : []);

/** Lets a model find the mistakes in archived chats, to be looked through or saved at once. */
export class ChatCleanup {
  readonly selected = new SvelteSet<string>();
  dedupe = $state(true);
  /** What was found and waits to be confirmed. */
  preview = $state.raw<UnknownRecord[]>([]);
  /**
   * Raw state notices a new array, not a change inside one, so these lists are replaced as a
   * whole.
   */
  duplicates = $state.raw<UnknownRecord[]>([]);
  results = $state.raw<ChatResult[]>([]);
  usage = $state('');
  /** How far it is; empty when nothing runs. */
  progress = $state('');
  readonly isRunning = $derived(this.progress !== '');

  readonly #detail: WrongbookDetail;
  readonly #onSaved: () => void;
  /**
   * Once closed it stays closed, and #follow stops at its next round.
   */
  #isOpen = true;

  readonly chats = $derived.by(() => this.#detail.sortedRelatedChats.filter(chatHasContent));

  constructor(detail: WrongbookDetail, onSaved: () => void) {
    this.#detail = detail;
    this.#onSaved = onSaved;
  }

  /** The job goes on without the page, and is found again by the next visit. */
  close() {
    this.#isOpen = false;
  }

  /**
   * The selection may still hold chats that have gone or have no content, so it is checked against
   * the list. For "current" the shown chat is taken if it is in the list, otherwise the first one:
   * with a, b, c and an empty chat shown, the result is [a]. No chats give an empty list.
   */
  #idsOf(scope: CleanupScope): string[] {
    const all = this.chats.map(({ id }) => id);
    if (scope === 'all') return all;
    if (scope === 'selected') return [...this.selected].filter((id) => all.includes(id));
    const { shownChat } = this.#detail;
    return (shownChat && all.includes(shownChat) ? [shownChat] : all).slice(0, 1);
  }

  async start(scope: CleanupScope, save = false) {
    const { actions, selectedModel, id } = this.#detail;
    const chat_ids = this.#idsOf(scope);
    if (this.isRunning) return;
    if (!selectedModel) return actions.fail(textKey('Select a model for cleanup first'));
    if (!chat_ids.length)
      return actions.fail(textKey('This wrongbook has no archived chats to clean up'));
    // Set before the first await, so a second click already finds isRunning true.
    this.progress = save
      ? textKey('AI cleanup has started and is saving in the background')
      : textKey('AI cleanup has started and is generating a preview in the background');
    await this.#finish(async () => {
      const job = await startWrongbookChatExtraction(id, {
        model_id: selectedModel,
        chat_ids,
        save,
        dedupe: this.dedupe,
        strict_validation: true,
      });
      if (!job.job_id) throw textKey('Failed to create cleanup job. Please try again later.');
      const stored = { jobId: job.job_id, save };
      // Kept before the waiting begins, so the job can be found again if the page is left at once.
      keepJob(id, stored);
      // Clears the preview and the figures of an earlier run.
      this.#show({});
      return this.#follow(stored, job);
    });
  }

  /** Goes on with what an earlier visit has begun. */
  async resume() {
    const kept = keptJob(this.#detail.id);
    if (!kept || this.isRunning) return;
    const job = await this.#ask(kept.jobId);
    // The person may have begun another one meanwhile.
    if (this.isRunning) return;
    // A finished preview is shown without a message. The job stays kept, so the preview comes back
    // on later visits until it is saved or discarded.
    if (job.status === 'completed' && !kept.save) return this.#show(job.result ?? {});
    this.progress = textKey('Resuming your AI cleanup job…');
    await this.#finish(() => this.#follow(kept, job));
  }

  /** Tells how a job ended, whoever has begun it. */
  async #finish(run: () => Promise<string | undefined>) {
    const { actions } = this.#detail;
    await actions.run(
      'cleanup',
      run,
      textKey('AI cleanup failed. Check the model or try again later.'),
    );
    this.progress = '';
  }

  /** Asks after a job until it is done. Without a connection it asks again. */
  async #follow({ jobId, save }: CleanupJob, first?: WrongbookExtractionJob) {
    const { t } = get(i18n);
    const begun = Date.now();
    let job = first;
    // If the page closes while an answer is on its way, the loop ends before reading it and the
    // job stays kept for the next visit.
    while (this.#isOpen) {
      if (job?.status === 'completed') {
        // A job that saved by itself needs no further step, so it is forgotten; a preview job is
        // still needed until the person decides.
        if (save) forgetJob(this.#detail.id);
        return this.#take(job.result ?? {}, save);
      }
      if (job?.status === 'failed') {
        forgetJob(this.#detail.id);
        throw job.error || FAILED;
      }
      const waited = Date.now() - begun;
      // Giving up here is not a failure: the text is returned, and the job is not forgotten.
      if (waited > LONGEST) {
        return t(
          'AI cleanup is still running in the background. Progress resumes when you return.',
        );
      }
      // At least 1, as 400 ms would otherwise round to 0 seconds.
      const seconds = Math.max(1, Math.round(waited / 1000));
      // Without a first answer it asks at once; afterwards it pauses before each question.
      if (job) {
        const values = { seconds, count: seconds };
        this.progress = save
          ? t('AI is cleaning up and saving in the background. Waited {{seconds}} seconds.', values)
          : t('AI is generating a preview in the background. Waited {{seconds}} seconds.', values);
        await wait(PAUSE);
      }
      job = await this.#ask(jobId);
    }
    return undefined;
  }

  async #ask(jobId: string): Promise<WrongbookExtractionJob> {
    try {
      return await getWrongbookChatExtractionJob(this.#detail.id, jobId);
    } catch (failure) {
      // A job that is gone counts as failed and ends the waiting. Other failures give an empty
      // record, which has no status, so #follow pauses and asks again.
      return isGone(failure) ? { status: 'failed' } : {};
    }
  }

  #show(result: WrongbookExtraction) {
    this.results = listOf(asRecord(result).chat_results) as ChatResult[];
    this.duplicates = listOf(result.duplicates);
    this.usage = formatTokenUsage(result.token_usage, get(i18n));
    this.preview = result.items ?? [];
  }

  /**
   * Forgets the kept job as well, or the next visit would show the same preview again.
   */
  discard() {
    forgetJob(this.#detail.id);
    this.preview = this.duplicates = [];
  }

  async #take(result: WrongbookExtraction, save: boolean) {
    const { t } = get(i18n);
    // Items that are already saved must not be offered for confirming, so the preview is emptied
    // in that case.
    this.#show(save ? { ...result, items: [] } : result);
    const known = save ? result.duplicate_count : this.duplicates.length;
    // When saving, saved_count goes before count, and what is missing or not a number becomes 0.
    // Otherwise the length of the preview counts.
    const values = {
      count: save ? Number(asRecord(result).saved_count ?? result.count) || 0 : this.preview.length,
      duplicates: skippedText(known, get(i18n)),
      usage: this.usage && t('; {{usage}}', { usage: this.usage }),
    };
    // Finding nothing new is an error just when no duplicates were skipped either; 0 new and 3
    // duplicates is reported as a success.
    if (!values.count && !known) throw NONE;
    if (!save) return t('Generated {{count}} preview items{{duplicates}}{{usage}}', values);
    await this.#detail.load();
    this.#onSaved();
    return t('Cleaned up and saved {{count}} mistakes{{duplicates}}{{usage}}', values);
  }

  savePreview() {
    const items = this.preview;
    if (!items.length) return;
    const { id, selectedModel, actions } = this.#detail;
    return actions.run(
      'savePreview',
      async () => {
        const request = { items, model_id: selectedModel, dedupe: this.dedupe };
        const saved = await saveWrongbookExtractedItems(id, request);
        // This follows the save, so a failed request leaves the preview in place for another try.
        // It empties the duplicates too, which is why those from the answer are set after it.
        this.discard();
        this.duplicates = listOf(saved.duplicates);
        await this.#detail.load();
        this.#onSaved();
        return get(i18n).t('Saved {{count}} mistakes{{duplicates}}', {
          count: saved.count ?? 0,
          duplicates: skippedText(saved.duplicate_count, get(i18n)),
        });
      },
      textKey('Failed to save cleanup results'),
    );
  }
}
