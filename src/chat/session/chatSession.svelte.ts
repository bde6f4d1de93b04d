import { get } from 'svelte/store';
import { config, models, settings } from '#app/stores.ts';
import {
  appendMessage,
  collectBranchMessages,
  newestLeaf,
  newMessage,
  removeMessage,
  showSibling,
  siblingIds,
} from '#chat/record/messageTree.ts';
import { systemClock, type Clock } from '#chat/session/clock.ts';
import { filesOf, isDocument, withoutDuplicates } from '#chat/session/completionRequest.ts';
import { LiveChat, type ChatView } from '#chat/session/liveChat.svelte.ts';
import { mergeAnswers } from '#chat/session/merging.ts';
import { rememberModels } from '#chat/session/modelChoice.ts';
import { askModel, askModels, findModel, type AskOptions } from '#chat/session/sending.ts';
import { refusalOf } from '#chat/session/submitRules.ts';
import type { ChatMessage, ComposerFile } from '#chat/types.ts';
import { undoDeletion } from '#components/common/deleteWithUndo.ts';
import { deletionKey } from '#conversations/chatLists.ts';
import { i18n } from '#locales/i18n.ts';

export type { ChatView };

const LONGEST_TITLE = 50;

export interface ChatSessionOptions {
  /** A stored chat, to be read with `load`. */
  id?: string;
  selectedModels?: string[];
  clock?: Clock;
}

/**
 * One chat: its conversation, its files and settings, its unsent message and its running answers.
 * It works without components; `Chat` only shows it. Another chat is another session, and what a
 * left session still receives stays with it. `ChatPage` opens and leaves sessions.
 *
 * Reading: `history`, `branch` and all lists are replaced, never changed in place, and a message
 * that did not change keeps its record. So `$derived(session.history.messages[id])` in a row renders
 * that row again only when its own message changes.
 *
 * Writing: only through the methods. Those that can be refused (`submitPrompt`, `editMessage`) say
 * whether they took what was typed; the person has then been told why not.
 */
export class ChatSession extends LiveChat {
  constructor({ id = '', selectedModels = [''], clock = systemClock }: ChatSessionOptions = {}) {
    super(id, clock);
    this.selectedModels = selectedModels;
  }

  /** Another choice brings its own default filters. */
  selectModels(ids: string[]) {
    if (JSON.stringify(ids) === JSON.stringify(this.selectedModels)) return;
    this.selectedModels = ids;
    if (!this.composer.atSelectedModel) this.composer.applyDefaultFilters();
  }

  // Asking

  /** Sends the text, with the composer's files, as the next question. False: refused, and nothing has changed. */
  submitPrompt(text: string): boolean {
    const { files, batches } = this.composer;
    const available = get(models);
    const refusal = refusalOf({
      text,
      files,
      awaitsFiles: batches > 0,
      chatFiles: filesOf(this.branch, this.chatFiles),
      models: this.effectiveModels.map((id) =>
        available.some((model) => model.id === id) ? id : '',
      ),
      running: this.running,
      previous: this.branch.at(-1),
      maxFiles: get(config)?.file?.max_count,
    });
    if (refusal) {
      this.tell('error', get(i18n).t(...refusal));
      return false;
    }
    const documents = files.filter((file) => isDocument(file) || file.type === 'folder');
    this.chatFiles = withoutDuplicates([...this.chatFiles, ...documents]);
    this.composer.clear();
    rememberModels(this.selectedModels);
    void this.#question(this.branch.at(-1)?.id ?? null, text, files);
    return true;
  }

  /** Adds a question below a message and sends it, as follow-up suggestions do. */
  async submitMessage(parentId: string | null, text: string) {
    if (this.#hasModel()) await this.#question(parentId, text);
  }

  async #question(parentId: string | null, content: string, files: ComposerFile[] = []) {
    const question = this.#add(parentId, {
      role: 'user',
      content,
      ...(files.length ? { files } : {}),
      models: this.selectedModels,
    });
    // Whoever asks looks at the question and its answer.
    this.autoScroll = true;
    await this.#ask(question.id);
  }

  #ask(questionId: string, options?: AskOptions) {
    // Whoever asks on in a chat that is being deleted wants to keep it.
    undoDeletion(deletionKey(this.id));
    const asked = this.errand(() => askModels(this, questionId, options));
    // The pick has counted for this question.
    this.composer.atSelectedModel = null;
    return asked;
  }

  #add(parentId: string | null, fields: Partial<ChatMessage>): ChatMessage {
    const message = newMessage(parentId, { ...fields, timestamp: this.seconds() });
    this.history = appendMessage(this.history, message);
    return message;
  }

  #hasModel(): boolean {
    if (this.effectiveModels.some(Boolean)) return true;
    this.tell('error', get(i18n).t('Model not selected'));
    return false;
  }

  /** Asks again for the answer's question; an instruction is sent along, but not kept. */
  async regenerateResponse(answer: { id: string }, instruction?: string | null) {
    const { parentId, model, modelIdx } = this.history.messages[answer.id] ?? {};
    const question = this.history.messages[parentId ?? ''];
    if (!question) return this.tell('error', get(i18n).t('Parent message not found'));
    const alone = (question.models ?? this.selectedModels).length > 1;
    if (!alone && !this.#hasModel()) return;
    await this.#ask(question.id, {
      ...(instruction ? { messages: this.#withInstruction(answer.id, instruction) } : {}),
      ...(alone ? { modelId: model, modelIdx } : {}),
    });
  }

  #withInstruction(answerId: string, instruction: string) {
    const branch = collectBranchMessages(this.history, answerId);
    return [...branch, { role: 'user', content: instruction }];
  }

  /** Lets the model go on where the answer on screen has stopped. */
  async continueResponse() {
    const answer = this.branch.at(-1);
    if (!answer?.done || this.running) return;
    const modelId = answer.selectedModelId ?? answer.model ?? '';
    const model = findModel(modelId);
    if (!model) return this.tell('error', get(i18n).t('Model {{modelId}} not found', { modelId }));
    const run = this.runs.start(answer.id, this.composer.selectedFilterIds);
    run.begun = answer.content;
    this.change(answer.id, { done: false, error: undefined, interrupted: undefined });
    await this.errand(() => askModel(this, run, model, this.branch));
  }

  /** Has several answers joined into one, which grows in the `merged` of the answer named. */
  async mergeResponses(answerId: string, texts: string[]) {
    if (this.generating) return;
    const merge = new AbortController();
    this.merge = merge;
    this.generating = true;
    await this.errand(() => mergeAnswers(this, answerId, texts, merge.signal));
    this.generating = false;
  }

  // Moving between versions

  /** Shows the version at `index` (from 0, kept in range) of a message, down to its newest end. */
  gotoMessage(message: { id: string }, index: number) {
    this.history = showSibling(this.history, message.id, index);
  }

  showPreviousMessage(message: { id: string }) {
    this.gotoMessage(message, siblingIds(this.history, message.id).indexOf(message.id) - 1);
  }

  showNextMessage(message: { id: string }) {
    this.gotoMessage(message, siblingIds(this.history, message.id).indexOf(message.id) + 1);
  }

  /** Shows the newest branch through the message, or through the last root for null, and keeps it so. */
  showMessage({ id }: { id: string | null }, force = false) {
    this.history = { ...this.history, currentId: newestLeaf(this.history, id) };
    if (id && (force || get(settings).scrollOnBranchChange !== false))
      this.view.scrollToMessage?.(id);
    this.saveSoon();
  }

  // Changing what was said

  /**
   * `submit`: a question is asked again in its new form, an answer gets a changed copy beside it.
   * Else the message itself changes. False: refused; the edit box stays open with the text.
   */
  editMessage(
    id: string,
    { content, files }: { content: string; files?: ComposerFile[] },
    submit = true,
  ): boolean {
    const message = this.history.messages[id];
    if (!message || !this.#hasModel()) return false;
    const isQuestion = message.role === 'user';
    if (isQuestion && submit) void this.#question(message.parentId, content, files);
    else {
      if (isQuestion) this.change(id, { content, files });
      else if (submit) this.#add(message.parentId, { ...message, files: undefined, content });
      else this.change(id, { content, originalContent: message.content });
      this.saveSoon();
    }
    return true;
  }

  /** Replaces a message whole. */
  saveMessage(id: string, message: ChatMessage) {
    if (!this.history.messages[id]) return;
    this.change(id, message);
    this.saveSoon();
  }

  /** Saves the conversation as it stands. */
  updateChat() {
    this.saveSoon();
  }

  /** A question goes with its answers, an answer alone. What followed stays, below what remains. */
  deleteMessage(id: string) {
    this.history = removeMessage(this.history, id);
    this.endDeleted();
    this.saveSoon();
  }

  /** Appends finished messages, one below the other. */
  addMessages(addition: {
    modelId: string;
    parentId: string | null;
    messages: { role: string; content: string }[];
  }) {
    const { modelId, messages } = addition;
    let parentId = this.history.messages[addition.parentId ?? ''] ? addition.parentId : null;
    for (const message of messages) {
      const answer = message.role === 'user' ? {} : this.#answerFields(modelId);
      parentId = this.#add(parentId, { ...answer, ...message }).id;
    }
    this.follow();
    this.saveSoon();
  }

  #answerFields(modelId: string): Partial<ChatMessage> {
    const modelName = findModel(modelId)?.name || modelId;
    return { role: 'assistant', done: true, model: modelId, modelName, modelIdx: 0 };
  }

  /** Adds a question and an answer to be written by hand. */
  createMessagePair(text: string) {
    if (!this.#hasModel()) return;
    const question = this.#add(this.branch.at(-1)?.id ?? null, { role: 'user', content: text });
    if (!text) this.change(question.id, { content: `__USER_TURN__ ${question.id}` });
    const answer = this.#add(question.id, this.#answerFields(this.selectedModels[0]));
    this.change(answer.id, { content: `__RESPONSE_PLACEHOLDER__ ${answer.id}` });
    this.composer.clear();
    this.follow();
    this.saveSoon();
  }

  /** Makes a temporary chat a stored one. False: it stays what it is, and the person knows why. */
  async saveTemporaryChat(): Promise<boolean> {
    const { t } = get(i18n);
    if (!this.branch.length) {
      this.tell('error', t('No conversation to save'));
      return false;
    }
    const question = this.branch.find(({ role }) => role === 'user')?.content || t('New Chat');
    const title =
      question.length > LONGEST_TITLE ? `${question.slice(0, LONGEST_TITLE)}...` : question;
    try {
      await this.create(title);
      this.title = title;
    } catch {
      this.tell('error', t('Failed to save conversation'));
      return false;
    }
    this.tell('success', t('Conversation saved successfully'));
    return true;
  }

  /** The reader has scrolled up: the words that arrive must not pull them back. */
  leaveEnd() {
    if (this.autoScroll && this.delivery.pending) this.scrolledAwayWhileStreaming = true;
    this.autoScroll = false;
  }
}
