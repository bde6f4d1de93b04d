import { on } from 'svelte/events';
import { get } from 'svelte/store';
import { goto } from '$app/navigation';
import type { CatalogModel } from '#api/assistants.ts';
import { updateFolderById } from '#api/chatFolders.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { beforeSessionEnd } from '#app/endSession.ts';
import type { OpenChat } from '#app/openChat.svelte.ts';
import {
  chats,
  config,
  models,
  selectedFolder,
  settings,
  temporaryChatEnabled,
  user,
  type WindowToolbarChat,
} from '#app/stores.ts';
import { mayChatTemporarily, mustChatTemporarily, newChatAddress } from '#app/temporaryChat.ts';
import { isSame } from '#base/records.ts';
import { ChatSession, type ChatView } from '#chat/session/chatSession.svelte.ts';
import { systemClock, type Clock } from '#chat/session/clock.ts';
import { liveChats } from '#chat/session/liveChat.svelte.ts';
import {
  keepAvailable,
  modelsForNewChat,
  recallModels,
  rememberModels,
} from '#chat/session/modelChoice.ts';
import { isNewChat, leftBehind } from '#chat/session/unsavedChats.ts';
import { prepareNewChat } from '#conversations/frame/newChat.ts';

export interface ChatPageView extends ChatView {
  /** The address names a model that is not there: opens the model picker with the name typed in. */
  searchModel?(name: string): void;
  /** Another chat is open, or a new one has got its id. */
  onOpened?(id: string): void;
}

export interface ChatPageOptions {
  /** Another page hosts the chat: the address and the folder's models are not its business. */
  embedded?: boolean;
  view?: ChatPageView;
  clock?: Clock;
}

/**
 * What surrounds the open chat: which one it is, the models, the address, and the actions behind
 * menus.
 *
 * `Chat` makes one, calls `start` when it mounts (the answer ends it), and `open` or `startNew`
 * after every navigation, also one to the same address. What belongs to one chat, the composer
 * included, is keyed by it: `{#key page.session}`.
 */
export class ChatPage implements OpenChat {
  session = $state.raw<ChatSession>(new ChatSession());
  readonly embedded: boolean;

  #view: ChatPageView;
  #clock: Clock;
  #knowsModels = false;

  constructor({ embedded = false, view = {}, clock = systemClock }: ChatPageOptions = {}) {
    this.embedded = embedded;
    this.#clock = clock;
    this.#view = { ...view, onNamed: () => this.#onNamed() };
  }

  start(): () => void {
    const ends = [
      models.subscribe((catalogue) => this.#onCatalogue(catalogue)),
      selectedFolder.subscribe((folder) => {
        const ids = folder?.data?.model_ids;
        if (ids?.length) this.session.selectModels(ids);
      }),
      chats.subscribe((list) => {
        const { id, title } = this.session;
        const listed = id && !title && list?.find((row) => row.id === id);
        if (listed) this.title = listed.title;
      }),
      on(document, 'visibilitychange', () => {
        if (document.hidden) void this.session.secure();
        else {
          this.session.watchdog.check();
          void this.session.catchUp();
        }
      }),
      on(window, 'pagehide', () => void this.session.secure()),
      on(window, 'online', () => this.session.onOnline()),
      beforeSessionEnd(() => this.session.secure()),
    ];
    return () => {
      for (const end of ends) end();
      this.session.leave(this.#view);
    };
  }

  // What the frame knows of the open chat, and may change

  get id(): string {
    return this.session.id;
  }
  set id(id: string) {
    if (id === this.id) return;
    if (!id) this.#leaveForNew();
    else if (this.embedded) void this.open(id);
    else void goto(`/dialogue/${id}`);
  }

  get title(): string {
    return this.session.title;
  }
  set title(title: string) {
    this.session.title = title;
  }

  get selectedModels(): string[] {
    return this.session.selectedModels;
  }
  /** The person chooses other models; the next new chat and the folder follow. */
  set selectedModels(ids: string[]) {
    if (isSame(ids, this.selectedModels)) return;
    this.session.selectModels(keepAvailable(ids, get(models)));
    if (this.id) rememberModels(ids);
    void this.#keepForFolder(ids);
  }

  /** Shows a stored chat. When another one is asked for meanwhile, this one is dropped. */
  async open(id: string) {
    const known = liveChats.get(id) as ChatSession | undefined;
    temporaryChatEnabled.set(false);
    if (known?.busy) return this.#show(known);
    this.#show(new ChatSession({ id, clock: this.#clock }));
    await this.load();
  }

  /** Reads the open chat, again after a failure. */
  async load() {
    const { session } = this;
    if (!(await session.load()) || !session.onScreen) return;
    session.selectModels(keepAvailable(session.selectedModels, get(models)));
    if (!session.composer.restoreDraft()) session.composer.applyDefaultFilters();
  }

  /**
   * Starts a new chat. The address may name its models ("models", "model") and its first question
   * ("q"), which is sent at once unless "submit" says otherwise.
   */
  startNew(query = new URLSearchParams()) {
    settleTemporaryMode();
    const named = query.get('models') ?? query.get('model');
    const ofService = get(config)?.default_models?.split(',');
    const { models: selectedModels, searchFor } = modelsForNewChat(
      {
        named,
        ofFolder: get(selectedFolder)?.data?.model_ids,
        remembered: named ? null : recallModels(),
        ofPerson: get(settings).models,
        ofService,
      },
      get(models),
    );
    const question = query.get('q');
    // The files of an unsent message may still be on their way, also where a new chat was open already.
    this.session.leave(this.#view);
    const left = question || get(temporaryChatEnabled) ? undefined : liveChats.get('');
    const session =
      (left as ChatSession | undefined) ?? new ChatSession({ selectedModels, clock: this.#clock });
    this.#show(session);
    const { composer } = session;
    if (!question && !this.embedded) void this.#takeUpNewChat();
    if (left) session.selectModels(selectedModels);
    else if (question || !composer.restoreDraft()) composer.applyDefaultFilters();
    if (question) composer.prompt = question;
    if (question && [null, 'true'].includes(query.get('submit'))) this.#sendOnceReady(question);
    if (searchFor) this.#view.searchModel?.(searchFor);
  }

  /** A new chat that an earlier page could not save goes on here. */
  async #takeUpNewChat() {
    const { session } = this;
    const name = (await leftBehind()).find(isNewChat);
    if (name && session.onScreen && !session.branch.length) await session.restoreUnsaved(name);
  }

  /** A question from the address waits for the models; the person may change it until then. */
  #sendOnceReady(question: string) {
    const { session } = this;
    const stop = models.subscribe((catalogue) => {
      if (!catalogue.length) return;
      queueMicrotask(() => stop());
      if (session.onScreen && session.composer.prompt === question) session.submitPrompt(question);
    });
  }

  #show(session: ChatSession) {
    const former = this.session;
    this.session = session;
    if (former !== session) former.leave(this.#view);
    session.enter(this.#view);
    this.#view.onOpened?.(session.id);
  }

  #onNamed() {
    // Nobody could open a temporary chat by its id.
    if (this.session.temporary) return;
    this.#view.onOpened?.(this.id);
    if (!this.embedded) void goto(`/dialogue/${this.id}`, { replace: true, shallow: true });
  }

  #onCatalogue(catalogue: CatalogModel[]) {
    const { composer, selectedModels } = this.session;
    const available = keepAvailable(selectedModels, catalogue);
    const isFirst = !this.#knowsModels && catalogue.length > 0;
    this.#knowsModels ||= isFirst;
    if (!isSame(available, selectedModels)) this.session.selectModels(available);
    else if (isFirst && !composer.selectedFilterIds.length) composer.applyDefaultFilters();
  }

  async #keepForFolder(model_ids: string[]) {
    const folder = get(selectedFolder);
    if (this.embedded || !folder || !model_ids.some(Boolean)) return;
    if (isSame(folder.data?.model_ids, model_ids)) return;
    selectedFolder.set({ ...folder, data: { ...folder.data, model_ids } });
    // A convenience: when it can't be kept, the choice still holds for this chat.
    await updateFolderById(readSessionToken(), folder.id, { data: { model_ids } }).catch(() => {});
  }

  // Actions behind the chat menu, the top bar and the window toolbar

  /** In no folder; a host's new chat stays in the host's. */
  newChat = () => {
    if (!this.embedded) prepareNewChat();
    this.#leaveForNew();
  };

  #leaveForNew() {
    if (this.embedded) this.startNew();
    else void goto('/');
  }

  #followMode = () => {
    if (this.id || this.#hasBegun) return void goto(newChatAddress());
    settleTemporaryMode();
    this.session.composer.followMode();
    if (!this.embedded) void goto(newChatAddress(), { replace: true, shallow: true });
  };

  saveTemporaryChat = async () => {
    if (await this.session.saveTemporaryChat()) temporaryChatEnabled.set(false);
  };

  readonly #hasBegun: boolean = $derived(Boolean(this.session.history.currentId));

  /** What the frame's toolbar and the page's own top bar offer for the open chat. */
  readonly actions: WindowToolbarChat = $derived({
    initNewChat: this.newChat,
    onSaveTempChat: this.saveTemporaryChat,
    onModeChange: this.#followMode,
    chatId: this.id || null,
    chatTitle: this.title || null,
    shareEnabled: this.#hasBegun,
    place: this.session.row,
  });
}

/** Whether the next chat is kept: the school's rule first, then the person's choice, then their habit. */
function settleTemporaryMode() {
  const person = get(user);
  const chosen = get(temporaryChatEnabled);
  // null: switched off for this one chat.
  const wished = get(settings).temporaryChatByDefault ? chosen !== null : Boolean(chosen);
  temporaryChatEnabled.set(mustChatTemporarily(person) || (wished && mayChatTemporarily(person)));
}
