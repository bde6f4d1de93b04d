/*
 * Turns chunks, whole completions and failures into changes of the answer records of one chat.
 * Small deltas wait in a queue that hands them back through a callback; before other text is
 * appended the queue is flushed, and before the text is replaced it is dropped, so that waiting
 * words are neither lost nor doubled. A chunk with `done` runs on into finishing, one with an
 * error into failing, and both take the answer's run off the list before they mark the record
 * done. Finishing then reports and saves, unless another window looks after the answer.
 */
import { get } from 'svelte/store';
import { NETWORK_PROBLEM_MESSAGE, ownWordsOf, toErrorMessage } from '#api/errorText.ts';
import { isSignedOut } from '#api/failure.ts';
import { settings } from '#app/stores.ts';
import { asRecord } from '#base/records.ts';
import type { LiveChat } from '#chat/session/liveChat.svelte.ts';
import { PendingText } from '#chat/session/pendingText.ts';
import { reportCompletion } from '#chat/session/sending.ts';
import { hasCompleteReasoning } from '#chat/session/textRhythm.ts';
import { wholeAnswerText } from '#chat/session/wholeAnswer.ts';
import type { ChatMessage, CompletionChunk } from '#chat/types.ts';
import { copyToClipboard } from '#components/common/clipboard.ts';
import { stripHiddenDetails } from '#content/exportFilters.ts';
import { i18n } from '#locales/i18n.ts';

/** Brings what arrives, on whatever way, into the answers of one chat. */
export class AnswerDelivery {
  #session: LiveChat;
  #pending: PendingText;

  constructor(session: LiveChat) {
    this.#session = session;
    // `#show` is a field holding an arrow function: it is set before this body runs, and keeps its
    // `this` when the queue calls it.
    this.#pending = new PendingText(session.clock, this.#show);
  }

  /** Text has arrived that the reader doesn't see yet. */
  get pending(): boolean {
    return this.#pending.any;
  }

  /**
   * A chunk for a message that is gone is dropped before it touches the watchdog. An error ends
   * the answer, and whatever else that chunk holds is not read.
   */
  async apply(answerId: string, chunk: CompletionChunk) {
    const answer = this.#session.history.messages[answerId];
    if (!answer) return;
    this.#session.watchdog.touch();
    if (chunk.error) return this.fail(answerId, chunk.error);

    const change: Partial<ChatMessage> = {};
    const [choice] = chunk.choices ?? [];
    // The first sources stay; the model id and the usage are overwritten by later ones.
    if (chunk.sources && !answer.sources) change.sources = chunk.sources;
    if (chunk.selected_model_id) change.selectedModelId = chunk.selected_model_id;
    if (chunk.usage) change.usage = chunk.usage;
    if (choice?.message?.content) change.content = this.#textOf(answerId) + choice.message.content;
    else if (choice?.delta?.content) this.#add(answerId, choice.delta.content);
    // `content` is the whole text and wins over a `choices` entry in the same chunk. With "Light "
    // shown and "scatters." waiting, a whole "Light scatters." would become "Light
    // scatters.scatters." if the queue were not dropped.
    if (chunk.content) {
      this.#pending.drop(answerId);
      change.content = chunk.content;
    }
    if (change.content) vibrate();
    const changed = Object.keys(change).length > 0;
    // A mere delta leaves `change` empty: the record changes, and the view follows, when the queue
    // shows the text.
    if (changed) this.#session.change(answerId, change);

    if (chunk.done) await this.finish(answerId);
    else if (changed) this.#session.follow();
  }

  /** An answer that came in one piece. */
  async applyWhole(answerId: string, completion: object) {
    const text = wholeAnswerText(completion);
    const { choices, content } = completion as CompletionChunk;
    if (!text && !choices && !content) return this.fail(answerId, null);
    // A plain message is appended to what stands there, which a continued answer needs. Other
    // shapes go in as `content` and replace the text.
    const isPlain = Boolean(choices?.[0]?.message?.content);
    const chunk = { ...completion, done: true };
    await this.apply(answerId, isPlain ? chunk : { ...chunk, content: text });
  }

  /** Appends text at once. */
  append(answerId: string, text: string) {
    this.#session.change(answerId, { content: this.#textOf(answerId) + text });
  }

  replace(answerId: string, content: string) {
    this.#pending.drop(answerId);
    this.#session.change(answerId, { content });
  }

  flush(answerId: string) {
    this.#pending.flush(answerId);
  }

  flushAll() {
    this.#pending.flushAll();
  }

  async finish(answerId: string): Promise<void> {
    const session = this.#session;
    // Flushed first, since the comparison with `begun`, the copy and the save below need the full
    // text.
    this.#pending.flush(answerId);
    const run = session.runs.of(answerId);
    const { done, interrupted } = session.history.messages[answerId] ?? {};
    // One that was complete here already has gone on in another window.
    const isElsewhere = run ? run.elsewhere : done && !interrupted;
    // The run leaves the list before anything is awaited, but the object stays readable: `begun`
    // and `filterIds` are still used below.
    if (run) session.runs.end(run, 'done');
    session.endQuestion(answerId);
    // This window may have missed words; the service has them all.
    if (isElsewhere) await session.catchUp();
    // Whether one from elsewhere broke off, the service has said.
    if (isElsewhere) return session.change(answerId, { done: true });
    session.change(answerId, { done: true, interrupted: undefined });
    // `begun` is set only when an answer goes on. If nothing but trailing white space was added,
    // the person is told.
    if (run?.begun && run.begun.trimEnd() === this.#textOf(answerId).trimEnd())
      session.tell('info', get(i18n).t('This answer is already complete'));

    const { responseAutoCopy, responseAutoPlayback } = get(settings);
    if (responseAutoCopy && session.onScreen)
      void copyToClipboard(stripHiddenDetails(this.#textOf(answerId)).trim());
    if (responseAutoPlayback) session.view.readAloud?.(answerId);
    session.follow();

    await session.errand(async () => {
      // An answer without a run, such as one given up that still arrives, falls back on the
      // filters chosen now.
      const filterIds = run?.filterIds ?? session.composer.selectedFilterIds;
      await reportCompletion(session, answerId, filterIds).catch((failure) => {
        session.change(answerId, { error: { content: this.#tell(failure) } });
      });
      session.saveSoon();
    });
    // Looked up again, because the message may have been deleted during the waiting above.
    const answer = session.history.messages[answerId];
    if (answer) session.view.onAnswerDone?.(answer);
  }

  /** Ends an answer with an error; what had arrived stays. `quiet`: the person knows already. */
  fail(answerId: string, failure: unknown, { quiet = false } = {}) {
    const session = this.#session;
    this.#pending.flush(answerId);
    const answer = session.history.messages[answerId];
    const run = session.runs.of(answerId);
    // Done before the check for the record, so that the run of a deleted message doesn't stay in
    // the list.
    if (run) session.runs.end(run, 'done');
    session.endQuestion(answerId);
    if (!answer) return;
    // To sign in is asked for elsewhere. This is still true when the person has come back.
    const content = isSignedOut(failure)
      ? get(i18n).t('No answer arrived. Try again.')
      : quiet
        ? failureText(failure)
        : this.#tell(failure);
    const ownWords = ownWordsOf(failure) && { display_text: content };
    const statusHistory = answer.statusHistory?.filter(
      ({ action }) => action !== 'knowledge_search',
    );
    session.change(answerId, {
      error: { content, ...ownWords },
      done: true,
      ...(statusHistory ? { statusHistory } : {}),
    });
    session.follow();
    session.saveSoon();
  }

  #add(answerId: string, piece: string) {
    const shown = this.#session.history.messages[answerId].content;
    // A line break is skipped while the record is still empty; one after text is kept.
    if (piece === '\n' && !shown) return;
    this.#pending.add(answerId, piece, shown);
  }

  /** The text so far, with what was still waiting. */
  #textOf(answerId: string): string {
    this.#pending.flush(answerId);
    return this.#session.history.messages[answerId]?.content ?? '';
  }

  #show = (answerId: string, text: string, reasoning: boolean) => {
    const session = this.#session;
    const answer = session.history.messages[answerId];
    if (!answer) return;
    const content = answer.content + text;
    session.change(answerId, { content });
    vibrate();
    // Whoever scrolls away from long reasoning is left alone until the answer proper begins.
    const reasoned = hasCompleteReasoning(content);
    // Only the scrolling is skipped here; the text is already in the record.
    if (reasoning && !reasoned && session.scrolledAwayWhileStreaming) return;
    if (reasoned) session.scrolledAwayWhileStreaming = false;
    session.follow(reasoned ? 'smooth' : 'auto');
  };

  #tell(failure: unknown): string {
    const text = failureText(failure);
    this.#session.tell('error', text);
    return text;
  }
}

/** What to say about an answer that did not come. */
export function failureText(failure: unknown): string {
  // The general text is the fallback for a `detail` that yields none.
  const text = toErrorMessage(failure, NETWORK_PROBLEM_MESSAGE);
  const { detail } = asRecord(failure);
  return get(i18n).t(detail ? toErrorMessage(detail, text) : text);
}

function vibrate() {
  if (get(settings).hapticFeedback) globalThis.navigator?.vibrate?.(5);
}
