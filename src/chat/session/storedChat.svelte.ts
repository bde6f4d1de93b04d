import { get } from 'svelte/store';
import {
  createNewChat,
  getChatById,
  updateChatById,
  type ConversationRow,
} from '#api/conversations.ts';
import { Failure, isGone, isSignedOut } from '#api/failure.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { mayInChats } from '#app/chatRights.ts';
import { selectedFolder, settings, socket, temporaryChatEnabled, user } from '#app/stores.ts';
import { changeMessage, collectBranchMessages, EMPTY_TREE } from '#chat/record/messageTree.ts';
import { normalizeChatRecord } from '#chat/record/recordRepair.ts';
import { applyChanges, changesBetween, keepRecords } from '#chat/record/treeChanges.ts';
import type { Clock } from '#chat/session/clock.ts';
import { withoutDuplicates } from '#chat/session/completionRequest.ts';
import { mayWorkLater, SaveQueue } from '#chat/session/saveQueue.ts';
import {
  forgetUnsaved,
  gatherUnsaved,
  isNewChat,
  keepUnsaved,
  nameNewChat,
  takeUnsaved,
} from '#chat/session/unsavedChats.ts';
import type {
  ChatMessage,
  ChatParams,
  ChatRecord,
  ComposerFile,
  MessageTree,
} from '#chat/types.ts';
import { toast } from '#components/common/toast.ts';
import { forgetChat, placeChat } from '#conversations/chatLists.ts';
import { i18n } from '#locales/i18n.ts';

/** Where a new chat belongs is settled when it is first written, wherever the person goes meanwhile. */
interface Home {
  temporary: boolean;
  folderId: string | undefined;
}

/** What a chat consists of, and how it is read from the service and written there. */
export class StoredChat {
  /** Empty until the first question is sent; begins with "local:" in a temporary chat. */
  id = $state('');
  title = $state('');
  /** The service's row as last seen, with `folder_id`. */
  row = $state.raw<ConversationRow | null>(null);

  history = $state.raw<MessageTree>(EMPTY_TREE);
  /** The messages on screen, from the first question down to `history.currentId`. */
  readonly branch: ChatMessage[] = $derived(
    collectBranchMessages(this.history, this.history.currentId),
  );

  /** An empty id is a place where no model is chosen. */
  selectedModels = $state.raw<string[]>(['']);
  /** Documents that go along with every question. */
  chatFiles = $state.raw<ComposerFile[]>([]);
  chatParams = $state.raw<ChatParams>({});

  loading = $state(false);
  /** Why the chat could not be opened; `load()` tries again. */
  loadError = $state.raw<unknown>();

  /** The name of a temporary chat before it was saved; answers on their way still use it. */
  protected formerId = '';
  /** Nothing of it is written any more. */
  deleted = false;
  /** Deleted here, and on purpose: this device keeps nothing of it either. */
  #unwanted = false;
  /** Answers that were not complete when the chat was read. */
  protected unfinished: string[] = [];

  readonly clock: Clock;
  readonly saves: SaveQueue;
  #home: Home | undefined;
  /** The conversation as this window last read or wrote it, and how often it had been saved by then. */
  #stored = EMPTY_TREE;
  #version = 0;
  /** Names a new chat to the service, however often it has to be sent. */
  #newName = nameNewChat();
  /** News from the service on their way. */
  protected news: Promise<boolean> | undefined;

  constructor(id: string, clock: Clock) {
    this.id = id;
    this.clock = clock;
    this.saves = new SaveQueue(
      clock,
      () => this.write(),
      () => this.onSaved(),
    );
  }

  /** Nothing of it reaches the service. */
  get temporary(): boolean {
    if (this.id) return this.id.startsWith('local:');
    return this.#home?.temporary ?? get(temporaryChatEnabled) === true;
  }

  /** Reads what other windows have done. False when that is not possible now. */
  async catchUp(): Promise<boolean> {
    return false;
  }
  protected isRunning(_answerId: string): boolean {
    return false;
  }
  protected onSaved() {}
  protected onNamed() {}

  /** Reads the chat from the service. What went wrong stands in `loadError`. */
  async load(): Promise<boolean> {
    this.loading = true;
    this.loadError = undefined;
    try {
      const row = await getChatById(readSessionToken(), this.id);
      const chat = normalizeChatRecord(row?.chat);
      if (!chat) throw new Failure('Chat not found', 404);
      const mayCompare = mayInChats(get(user), 'model_comparison');
      this.selectedModels = mayCompare ? chat.models : chat.models.slice(0, 1);
      this.title = chat.title;
      this.chatParams = chat.params;
      this.chatFiles = chat.files;
      this.history = this.#settle(chat.history);
      this.#noteStored(row, this.history);
      await this.restoreUnsaved(this.id);
      return true;
    } catch (failure) {
      this.loadError = failure;
      if (isGone(failure)) forgetChat(this.id);
      return false;
    } finally {
      this.loading = false;
    }
  }

  /** Whatever an answer still waited for when it was stored, it counts as done. */
  #settle(history: MessageTree): MessageTree {
    const answers = Object.values(history.messages).filter(({ role }) => role !== 'user');
    this.unfinished = answers
      .filter(({ id, done }) => !done && !this.isRunning(id))
      .map(({ id }) => id);
    const messages = { ...history.messages };
    for (const id of this.unfinished) messages[id] = { ...messages[id], done: true };
    return { ...history, messages };
  }

  /** What an earlier page could not save. False when there is nothing, or another page has it. */
  async restoreUnsaved(name: string): Promise<boolean> {
    const left = await takeUnsaved(name);
    if (!left.length) return false;
    if (!this.id) {
      const [{ folderId, models, params }] = left;
      this.#home = { temporary: false, folderId };
      this.selectedModels = models;
      this.chatParams = params;
    }
    if (isNewChat(name)) this.#newName = name;
    // Of a chat that was deleted elsewhere, what is new begins another one.
    else if (!this.id) forgetUnsaved(name);
    this.chatFiles = withoutDuplicates([...this.chatFiles, ...left.flatMap(({ files }) => files)]);
    const stillWritten = this.unfinished;
    const changed = left.reduce((tree, { changes }) => applyChanges(tree, changes), this.history);
    this.history = this.#settle(changed);
    this.unfinished.push(...stillWritten);
    if (this.id || this.history.currentId) this.saveSoon();
    return true;
  }

  /** Takes over what other windows have done to the chat. What was done here stays. */
  protected join(row: ConversationRow, chat: ChatRecord) {
    const changes = changesBetween(this.#stored, this.history);
    const stored = this.#settle(keepRecords(chat.history, this.#stored));
    const { currentId } = this.history;
    const joined = applyChanges(stored, changes ?? { before: {}, after: {}, currentId });
    this.history = keepRecords(joined, this.history);
    this.chatFiles = withoutDuplicates([...chat.files, ...this.chatFiles]);
    this.title = chat.title || this.title;
    this.#noteStored(row, stored);
  }

  /** The chat has been moved, or put aside. */
  notePlace({ folder_id, archived }: Pick<ConversationRow, 'folder_id' | 'archived'>) {
    const { row } = this;
    if (row && (row.folder_id !== folder_id || row.archived !== archived))
      this.row = { ...row, folder_id, archived };
  }

  /** The row was read before the newest save. */
  protected isOutdated({ version = 0 }: ConversationRow): boolean {
    return version < this.#version;
  }

  #noteStored(row: ConversationRow, history: MessageTree) {
    // An answer that comes late tells nothing new.
    if (this.isOutdated(row)) return;
    this.row = row;
    this.#version = row.version ?? 0;
    this.#stored = history;
  }

  /** Done when the conversation as it is now is stored. Until then the device keeps it. */
  save(write?: () => Promise<void>): Promise<void> {
    this.#keepUnsaved();
    return this.saves.save(write);
  }

  get #unsavedName(): string {
    return this.id || this.#newName;
  }

  #keepUnsaved() {
    const isWanted = !this.temporary && !this.#unwanted;
    const changes = isWanted && changesBetween(this.#stored, this.history);
    if (!changes) return;
    const { selectedModels: models, chatParams: params, chatFiles: files } = this;
    const folderId = this.#home?.folderId ?? get(selectedFolder)?.id;
    keepUnsaved(this.#unsavedName, { changes, models, params, files, folderId });
  }

  /** Writes the chat as it is now; the first time it gets its id. */
  async write(given = this.history) {
    if (this.deleted) return;
    this.#home ??= { temporary: this.temporary, folderId: get(selectedFolder)?.id };
    if (this.temporary) {
      if (!this.id) this.#become(`local:${get(socket)?.id ?? crypto.randomUUID()}`);
    } else if (this.id) await this.#update();
    else await this.create(this.title || get(i18n).t('New Chat'), given, this.#home.folderId);
  }

  protected forget() {
    this.deleted = this.#unwanted = true;
    gatherUnsaved(this.#unsavedName)();
    forgetUnsaved(this.#unsavedName);
  }

  /** Whoever asks on in a chat that was deleted elsewhere begins a new one with what is here. */
  beginAnew() {
    // The new chat holds it all.
    forgetUnsaved(this.#unsavedName);
    this.deleted = this.#unwanted = false;
    this.id = '';
    this.#newName = nameNewChat();
    this.#stored = EMPTY_TREE;
    this.#version = 0;
  }

  /** Where another window has saved meanwhile, its work is taken over first, and both are saved. */
  async #update(tries = 5) {
    const { history } = this;
    try {
      const content = this.#contentWith(history);
      const row = await updateChatById(readSessionToken(), this.id, content, this.#version);
      this.#onStored(row, history);
    } catch (failure) {
      this.deleted ||= isGone(failure);
      if ((failure as Failure).status !== 409 || tries === 1) throw failure;
      // News that are on their way already may be older than the refusal.
      await this.news;
      if (!(await this.catchUp())) throw failure;
      await this.#update(tries - 1);
    }
  }

  protected async create(title: string, history = this.history, folderId?: string) {
    const system = get(settings).system as string | undefined;
    const timestamp = this.clock.now();
    const content = this.#contentWith(history);
    const record = { id: '', title, system, ...content, tags: [], timestamp };
    const row = await createNewChat(readSessionToken(), record, folderId, this.#newName);
    this.#become(row.id);
    const stored = normalizeChatRecord(row.chat)?.history ?? history;
    this.#onStored(row, keepRecords(stored, history));
    // An earlier try had reached the service after all.
    if (changesBetween(this.#stored, history)) await this.#update();
  }

  #onStored(row: ConversationRow, history: MessageTree) {
    this.#noteStored(row, history);
    forgetUnsaved(this.#unsavedName);
    if (this.saves.waiting) this.#keepUnsaved();
    if (this.row) placeChat(this.row);
  }

  #become(id: string) {
    forgetUnsaved(this.#unsavedName);
    this.formerId = this.id;
    this.id = id;
    this.onNamed();
  }

  #contentWith(history: MessageTree) {
    return {
      models: this.selectedModels,
      params: this.chatParams,
      history: this.#openEnded(history),
      messages: collectBranchMessages(history, history.currentId),
      files: this.chatFiles,
    };
  }

  /** Answers that the service still writes are not complete, however they are shown here. */
  #openEnded(history: MessageTree): MessageTree {
    const running = Object.values(history.messages).filter(
      ({ id, done }) => done && this.isRunning(id),
    );
    return running.reduce((tree, { id }) => changeMessage(tree, id, { done: false }), history);
  }

  /** Saves behind the person's back. When that fails it is told once, and tried again until it works. */
  saveSoon() {
    this.save().catch((failure) => {
      if (this.saves.told || isSignedOut(failure)) return;
      this.saves.told = true;
      const isFinal = !mayWorkLater(failure);
      toast.error(isFinal ? failure : 'Your chat is not saved yet. Tarnis keeps trying.');
    });
  }

  /** Changes fields of one message; a message that is gone stays gone. */
  change(messageId: string, fields: Partial<ChatMessage>) {
    this.history = changeMessage(this.history, messageId, fields);
  }

  /** An upload that ends after its message was sent finds the entry there. */
  changeFiles(update: (file: ComposerFile) => ComposerFile) {
    const changed = (files?: ComposerFile[]) => {
      const next = files?.map(update);
      return next?.some((file, place) => file !== files![place]) ? next : files;
    };
    const { chatFiles, history } = this;
    this.chatFiles = changed(chatFiles) ?? [];
    for (const { id, files } of Object.values(history.messages)) {
      const next = changed(files);
      if (next !== files) this.change(id, { files: next });
    }
    // The entry may have been taken out before its upload ended: no reason to write a chat.
    if (this.chatFiles !== chatFiles || this.history !== history) this.saveSoon();
  }

  /** Unix seconds, as messages carry them. */
  seconds(): number {
    return Math.floor(this.clock.now() / 1000);
  }
}
