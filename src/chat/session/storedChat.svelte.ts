import { get } from 'svelte/store';
import {
  createNewChat,
  getChatById,
  updateChatById,
  type ConversationRow,
} from '#api/conversations.ts';
import { Failure } from '#api/failure.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { mayInChats } from '#app/chatRights.ts';
import { selectedFolder, settings, socket, temporaryChatEnabled, user } from '#app/stores.ts';
import {
  changeMessage,
  collectBranchMessages,
  EMPTY_TREE,
  newestLeaf,
} from '#chat/record/messageTree.ts';
import { normalizeChatRecord } from '#chat/record/recordRepair.ts';
import { applyChanges, changesBetween, keepRecords } from '#chat/record/treeChanges.ts';
import type { Clock } from '#chat/session/clock.ts';
import { SaveQueue } from '#chat/session/saveQueue.ts';
import {
  forgetUnsaved,
  keepUnsaved,
  nameNewChat,
  readUnsaved,
} from '#chat/session/unsavedChats.ts';
import type { ChatMessage, ChatParams, ComposerFile, MessageTree } from '#chat/types.ts';
import { toast } from '#components/common/toast.ts';
import { placeChat } from '#conversations/chatLists.ts';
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
  protected deleted = false;
  /** Answers that were not complete when the chat was read. */
  protected unfinished: string[] = [];

  readonly clock: Clock;
  readonly saves: SaveQueue;
  #home: Home | undefined;
  /** The conversation as this window last read or wrote it. */
  #stored = EMPTY_TREE;
  /** The name under which this tab keeps what is not saved yet. */
  #unsavedName: string;
  /** News from the service on their way. */
  protected news: Promise<void> | undefined;
  /** Another window asks in this chat, too. */
  protected hasCompany = false;
  #waitsForNews = false;

  constructor(id: string, clock: Clock) {
    this.id = id;
    this.#unsavedName = id || nameNewChat();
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

  /** Reads what other windows have done. */
  async catchUp() {}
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
      this.row = await getChatById(readSessionToken(), this.id);
      const chat = normalizeChatRecord(this.row?.chat);
      if (!chat) throw new Failure('Chat not found', 404);
      const mayCompare = mayInChats(get(user), 'model_comparison');
      this.selectedModels = mayCompare ? chat.models : chat.models.slice(0, 1);
      this.title = chat.title;
      this.chatParams = chat.params;
      this.chatFiles = chat.files;
      this.#stored = this.history = this.#settle(chat.history);
      this.restoreUnsaved();
      return true;
    } catch (failure) {
      this.loadError = failure;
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

  /** What the last page of this tab could not save any more. False when there is nothing. */
  restoreUnsaved(name = this.#unsavedName): boolean {
    const changes = readUnsaved(name);
    if (!changes) return false;
    this.#unsavedName = name;
    const stillWritten = this.unfinished;
    this.history = this.#settle(applyChanges(this.history, changes));
    this.unfinished.push(...stillWritten);
    this.saveSoon();
    return true;
  }

  /** Takes over what other windows have done to the conversation. What was done here stays. */
  protected join(stored: MessageTree) {
    const changes = changesBetween(this.#stored, this.history);
    const settled = this.#settle(keepRecords(stored, this.#stored));
    const joined = changes ? applyChanges(settled, changes, this.history) : settled;
    // Who was at the end is led on to the new end.
    const place = this.history.currentId ?? '';
    const currentId = newestLeaf(joined, joined.messages[place] ? place : joined.currentId);
    this.#stored = settled;
    this.history = { ...joined, currentId };
    // Another window has written over ours, or a save on its way doesn't know of theirs yet.
    const isAhead = Object.keys(joined.messages).some((id) => !stored.messages[id]);
    if (!this.#waitsForNews && (isAhead || this.saves.busy)) this.saveSoon();
  }

  /** Done when the conversation as it is now is stored. Until then this tab keeps it, even over a reload. */
  save(write?: () => Promise<void>): Promise<void> {
    this.#keepUnsaved();
    return this.saves.save(write);
  }

  #keepUnsaved() {
    const changes = !this.temporary && changesBetween(this.#stored, this.history);
    if (changes) keepUnsaved(this.#unsavedName, changes);
  }

  /** Writes the chat as it is now; the first time it gets its id. */
  async write(given?: MessageTree) {
    // A save that knew nothing of the news would undo them.
    if (this.hasCompany || this.news) {
      this.#waitsForNews = true;
      await this.catchUp().finally(() => (this.#waitsForNews = false));
    }
    if (this.deleted) return;
    const history = given ?? this.history;
    this.#home ??= { temporary: this.temporary, folderId: get(selectedFolder)?.id };
    if (this.temporary) {
      if (!this.id) this.#become(`local:${get(socket)?.id ?? crypto.randomUUID()}`);
      return;
    }
    if (!this.id) return this.create(get(i18n).t('New Chat'), history, this.#home.folderId);
    this.row = await updateChatById(readSessionToken(), this.id, this.#contentWith(history));
    this.#onStored(history);
  }

  protected async create(title: string, history = this.history, folderId?: string) {
    const system = get(settings).system as string | undefined;
    const timestamp = this.clock.now();
    const content = this.#contentWith(history);
    const record = { id: '', title, system, ...content, tags: [], timestamp };
    this.row = await createNewChat(readSessionToken(), record, folderId);
    this.#become(this.row.id);
    this.#onStored(history);
  }

  #onStored(history: MessageTree) {
    this.#stored = history;
    forgetUnsaved(this.#unsavedName);
    if (this.saves.waiting) this.#keepUnsaved();
    if (this.row) placeChat(this.row);
  }

  #become(id: string) {
    forgetUnsaved(this.#unsavedName);
    this.formerId = this.id;
    this.id = this.#unsavedName = id;
    this.onNamed();
  }

  #contentWith(history: MessageTree) {
    return {
      models: this.selectedModels,
      params: this.chatParams,
      history,
      messages: collectBranchMessages(history, history.currentId),
      files: this.chatFiles,
    };
  }

  /** Saves behind the person's back. When that fails it is told once, and tried again until it works. */
  saveSoon() {
    this.save().catch(() => {
      if (this.saves.told) return;
      this.saves.told = true;
      toast.error(get(i18n).t('Your chat is not saved yet. Tarnis keeps trying.'));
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
