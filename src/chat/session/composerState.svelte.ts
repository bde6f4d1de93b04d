import { get } from 'svelte/store';
import type { CatalogModel } from '#api/assistants.ts';
import { models, user } from '#app/stores.ts';
import { sessionStore } from '#base/browserStorage.ts';
import type { Cancel } from '#chat/session/clock.ts';
import {
  loadComposerDraft,
  removeComposerDraft,
  saveComposerDraft,
} from '#chat/session/composerDraft.ts';
import type { LiveChat } from '#chat/session/liveChat.svelte.ts';
import type { ComposerFile } from '#chat/types.ts';

const DRAFT_AFTER = 500;

/**
 * The unsent message of one chat. The composer binds `prompt`, `files`, `selectedFilterIds` and
 * `atSelectedModel`, and calls `keepDraft` after every change by the person: a reload or a return
 * to the chat finds the message again.
 */
export class ComposerState {
  prompt = $state('');
  files = $state.raw<ComposerFile[]>([]);
  selectedFilterIds = $state.raw<string[]>([]);
  #pickedModel = $state.raw<CatalogModel | null>(null);

  /** Picked files that are still being made ready, such as photos in their editor. They belong to this message. */
  batches = 0;

  #session: LiveChat;
  #cancelDraft: Cancel | undefined;
  /** The draft is of this message. Another one may lie there, which waits for the next new chat. */
  isKept = false;

  constructor(session: LiveChat) {
    this.#session = session;
  }

  /** Picked with "@" for the next question alone. */
  get atSelectedModel(): CatalogModel | null {
    return this.#pickedModel;
  }
  set atSelectedModel(model: CatalogModel | null) {
    if (model?.id === this.#pickedModel?.id) return;
    this.#pickedModel = model;
    this.applyDefaultFilters();
  }

  /** A single model may come with filters that are switched on from the start. */
  applyDefaultFilters() {
    const ids = this.#session.effectiveModels;
    const model = ids.length === 1 ? get(models).find(({ id }) => id === ids[0]) : undefined;
    const offered = (model?.filters ?? []) as { id: string }[];
    const defaults = (model?.info?.meta?.defaultFilterIds ?? []) as string[];
    this.selectedFilterIds = defaults.filter((id) => offered.some((filter) => filter.id === id));
  }

  get isUploading(): boolean {
    return this.batches > 0 || this.files.some(({ status }) => status === 'uploading');
  }

  /** Changes the entry with this `itemId`, also when its message has been sent meanwhile. */
  updateFile(itemId: string, change: Partial<ComposerFile>) {
    const update = (file: ComposerFile) => (file.itemId === itemId ? { ...file, ...change } : file);
    if (this.files.some((file) => file.itemId === itemId)) this.#keepFiles(this.files.map(update));
    else this.#session.changeFiles(update);
  }

  /** Takes out an entry whose upload failed. */
  removeFile(itemId: string) {
    this.#keepFiles(this.files.filter((file) => file.itemId !== itemId));
  }

  #keepFiles(files: ComposerFile[]) {
    this.files = files;
    // What was left in a temporary chat is kept nowhere.
    if (this.#session.onScreen || this.isKept) this.keepDraft();
    this.#session.retire();
  }

  /** Remembers the unsent message for this tab, once the person pauses. */
  keepDraft() {
    this.#cancelDraft?.();
    if (this.#session.temporary) return;
    this.#cancelDraft = this.#session.clock.after(DRAFT_AFTER, () => this.#writeDraft());
  }

  /** The chat has become a temporary one, of which nothing is kept, or is none any longer. */
  followMode() {
    if (this.#session.temporary) this.#dropDraft();
    else this.keepDraft();
  }

  #dropDraft() {
    this.#cancelDraft?.();
    this.#cancelDraft = undefined;
    this.#removeDraft(this.#session.id);
  }

  #removeDraft(chatId: string) {
    if (this.isKept) removeComposerDraft(sessionStore, chatId);
    this.isKept = false;
  }

  /** Writes at once what still waits to be remembered. */
  flushDraft() {
    if (this.#cancelDraft) this.#writeDraft();
  }

  /** The chat has got its id: what has been typed since is kept under that. */
  moveDraft(formerId: string) {
    if (this.#session.temporary) return;
    this.#removeDraft(formerId);
    this.#writeDraft();
  }

  /** The chat has been deleted: what was being typed in it waits in the next new one. */
  handOnDraft() {
    removeComposerDraft(sessionStore, this.#session.id);
    const isWanted = this.prompt || this.files.length;
    if (isWanted && !loadComposerDraft(sessionStore)) this.#writeDraft('');
  }

  #writeDraft(chatId = this.#session.id) {
    this.#cancelDraft?.();
    this.#cancelDraft = undefined;
    // After the session has ended the tab may be somebody else's.
    if (!get(user)) return;
    const { prompt, files, selectedFilterIds } = this;
    const draft = { prompt, files, selectedFilterIds };
    const isEmpty = !prompt && !files.length && !selectedFilterIds.length;
    if (isEmpty) return this.#removeDraft(chatId);
    saveComposerDraft(sessionStore, draft, chatId);
    this.isKept = true;
  }

  /** Takes up the message that was left unsent. False when there is none. */
  restoreDraft(): boolean {
    const draft = this.#session.temporary
      ? null
      : loadComposerDraft(sessionStore, this.#session.id);
    if (!draft) return false;
    this.isKept = true;
    this.prompt = draft.prompt;
    this.files = draft.files;
    this.selectedFilterIds = draft.selectedFilterIds;
    return true;
  }

  /** The message is on its way: text, files and draft are gone, the filters stay. */
  clear() {
    this.#dropDraft();
    this.prompt = '';
    this.files = [];
    void this.#session.view.setText?.('', { focus: false, processVariables: false });
  }
}
