import { get } from 'svelte/store';
import { toErrorMessage } from '#api/errorText.ts';
import { startWrongbookChatExtraction, wrongbookDisplayName } from '#api/wrongbook.ts';
import { prefersReducedMotion } from '#app/motion.ts';
import { storeOf } from '#app/personalStore.ts';
import { config, user } from '#app/stores.ts';
import { isStudyExchange } from '#chat/filing/studyExchange.ts';
import type { ChatSession } from '#chat/session/chatSession.svelte.ts';
import type { ChatMessage } from '#chat/types.ts';
import { toast } from '#components/common/toast.ts';
import { fileInWrongbook } from '#conversations/wrongbookFiling.ts';
import { i18n } from '#locales/i18n.ts';
import { keepJob, keptJob } from '#wrongbook/cleanupJob.ts';

const isOffered = () => get(config)?.capabilities?.wrongbook === true;

/** The offer to file one chat among the mistakes: open, being filed, filed, gone. */
export class WrongbookPrompt {
  #session: ChatSession;
  #embedded: boolean;
  /** The answer that it is about, and where the conversation stood. */
  #target = $state.raw<{ id: string; end: string | null } | null>(null);
  saving = $state(false);
  /** Where the chat has been filed; empty until then. */
  filedIn = $state('');
  #stamp: ReturnType<typeof setTimeout> | undefined;

  /** Whoever asks on has left the question behind. */
  readonly shown: boolean = $derived.by(
    () => this.#target !== null && this.#target.end === this.#session.history.currentId,
  );

  /** Other pages may host a chat that has its place already. */
  readonly possible: boolean = $derived.by(() => {
    const { id, temporary } = this.#session;
    return !this.#embedded && isOffered() && Boolean(id) && !temporary;
  });

  constructor(session: ChatSession, embedded: boolean) {
    this.#session = session;
    this.#embedded = embedded;
  }

  /** The person reads further up. */
  get leftBehind(): boolean {
    return !this.#session.autoScroll;
  }

  #open(id: string) {
    clearTimeout(this.#stamp);
    this.filedIn = '';
    this.#target = { id, end: this.#session.history.currentId };
  }

  /** An answer is complete. */
  offer(answer: ChatMessage) {
    const { history } = this.#session;
    const question = history.messages[answer.parentId ?? ''];
    if (!this.possible || answer.error || !question) return;
    if (this.saving || this.#dismissals().read(this.#keyOf(answer.id))) return;
    if (isStudyExchange(question, answer)) this.#open(answer.id);
  }

  #dismissals = () => storeOf(get(user)?.id);
  #keyOf = (answerId: string) => `wrongbook.dismissed.${this.#session.id}.${answerId}`;

  dismiss = () => {
    if (this.#target) this.#dismissals().write(this.#keyOf(this.#target.id), '1');
    this.#target = null;
  };

  /** The person asks for it at an answer. */
  async request({ chatId, messageId }: { chatId?: string; messageId?: string } = {}) {
    const { id, temporary, history } = this.#session;
    const { t } = get(i18n);
    if (this.saving || (chatId && chatId !== id)) return;
    if (this.#embedded || !isOffered())
      return toast.error(t('Wrongbook is not available for this account'));
    if (!id || temporary) return toast.error(t('Save the chat before adding it to wrongbook'));
    this.#open(messageId ?? history.currentId ?? '');
    await this.file();
  }

  file = async () => {
    const { id, selectedModels, history } = this.#session;
    if (this.saving || !this.#target) return;
    const { t } = get(i18n);
    const modelId = selectedModels.find(Boolean) ?? history.messages[this.#target.id]?.model;
    this.saving = true;
    try {
      const { wrongbook } = await fileInWrongbook(id);
      // The chat is there now, whether or not a model goes through it.
      const extraction = modelId
        ? await startWrongbookChatExtraction(wrongbook.id, {
            model_id: modelId,
            chat_ids: [id],
            save: true,
            dedupe: true,
            strict_validation: true,
          }).catch(() => null)
        : null;
      // The wrongbook tells what came of it, unless something else waits there to be confirmed.
      if (extraction?.job_id && keptJob(wrongbook.id)?.save !== false)
        keepJob(wrongbook.id, { jobId: extraction.job_id, save: true });
      toast.success(
        extraction
          ? t('Archived to wrongbook. AI cleanup is running in the background.')
          : t('Archived to wrongbook. You can start AI cleanup from the wrongbook.'),
      );
      this.filedIn = wrongbookDisplayName(wrongbook.name, t, wrongbook) || t('Wrongbook');
      this.#stamp = setTimeout(this.dismiss, prefersReducedMotion() ? 600 : 1500);
    } catch (failure) {
      toast.error(toErrorMessage(failure, t('Failed to add to wrongbook')));
    } finally {
      this.saving = false;
    }
  };
}
