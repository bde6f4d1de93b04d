import { get } from 'svelte/store';
import { SvelteSet } from 'svelte/reactivity';
import { getFolderById, type ChatFolder } from '#api/chatFolders.ts';
import { createNewChat, type ChatListItem } from '#api/conversations.ts';
import type { ReviewQueueEntry } from '#api/learning/wrongbookReview.ts';
import { readPageCache, writePageCache } from '#api/pageCache.ts';
import type { ResourceRecord } from '#api/resources.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import {
  createWrongbookItem,
  deleteWrongbook,
  deleteWrongbookItem,
  ensureWrongbookFolder,
  getWrongbook,
  getWrongbookSettings,
  listWrongbookFiles,
  listWrongbookItems,
  updateWrongbook,
  updateWrongbookItem,
  updateWrongbookSettings,
  type Wrongbook,
  type WrongbookForm,
  type WrongbookItem,
} from '#api/wrongbook.ts';
import { textKey } from '#base/textKey.ts';
import { deleted, deleteWithUndo } from '#components/common/deleteWithUndo.ts';
import { PageActions } from '#components/common/pageActions.svelte.ts';
import { deletionKey, follow, placeChat } from '#conversations/chatLists.ts';
import { i18n } from '#locales/i18n.ts';
import { ArchivedChats, type ArchivedChat } from '#wrongbook/archivedChats.ts';
import { MistakeDraft } from '#wrongbook/mistakes/mistakeDraft.svelte.ts';
import { chatHasContent } from '#wrongbook/record/chats.ts';
import {
  buildItemDataFromForm,
  formLabels,
  type ItemForm,
  layFormOver,
  WRONGBOOK_ITEM_SCHEMA,
} from '#wrongbook/record/itemForm.ts';
import { toMilliseconds } from '#wrongbook/record/values.ts';
import { ReviewPlan } from '#wrongbook/review/reviewPlan.svelte.ts';
import { wrongbookChanged, wrongbookDeleted } from '#wrongbook/wrongbookList.ts';

/** Items asked for at once. */
const PAGE = 200;

/** Stands in the page's address for the id of a mistake that is only being written. */
export const NEW_MISTAKE = 'new';

/** Nothing was said in it yet. Where its messages aren't known, something was. */
const isUnused = (row: ArchivedChat) => Boolean(row.chat) && !chatHasContent(row);

/** Names a mistake among all that is being deleted. */
export const mistakeKey = (id: string) => `wrongbook-item:${id}`;

interface Known {
  wrongbook: Wrongbook;
  items: WrongbookItem[];
  files: ResourceRecord[];
  relatedChats: ArchivedChat[];
}

/**
 * One wrongbook as its page shows it. After `close` nothing that is still on its way changes anything. What a
 * mistake says is read by `record/item.ts`, whatever its source calls its fields.
 */
export class WrongbookDetail {
  readonly id: string;
  readonly actions = new PageActions();
  readonly plan: ReviewPlan;

  wrongbook = $state.raw<Wrongbook>();
  #stored = $state.raw<WrongbookItem[]>([]);
  #deleted = $state.raw(get(deleted));
  /** All mistakes but those that are being deleted: no list, figure or export has them. */
  readonly items = $derived(this.#stored.filter(({ id }) => !this.#deleted.has(mistakeKey(id))));
  files = $state.raw<ResourceRecord[]>([]);
  readonly folderChats = new ArchivedChats();
  readonly relatedChats: ArchivedChat[] = $derived(
    this.folderChats.rows.filter(({ id }) => !this.#deleted.has(deletionKey(id))),
  );
  folder = $state.raw<ChatFolder | null>(null);
  /** There is something to show, be it from the last visit or a failure. */
  isLoaded = $state(false);
  /** It comes from the service: what the last visit has kept lacks the messages of the chats. */
  isFresh = $state(false);
  /** Why it couldn't be read, or not again. */
  failure = $state.raw<unknown>();
  /** The mistakes chosen for the review plan and for exports. */
  readonly selectedItemIds = new SvelteSet<string>();
  selectedModel = $state('');
  readonly #drafts = new Map<string, MistakeDraft>();
  /** The chat that the chat section shows: empty while a new one has not begun. */
  shownChat = $state<string>();

  autoCollect = $state(true);
  autoCollectAvailable = $state(true);
  autoCollectFailed = $state(false);
  /** Why nobody knows how it is set. */
  settingsFailure = $state.raw<unknown>();
  isSavingAutoCollect = $state(false);

  readonly sortedRelatedChats = $derived(
    this.relatedChats.toSorted(
      (one, other) => toMilliseconds(other.updated_at) - toMilliseconds(one.updated_at),
    ),
  );
  /** Without the one that waits for its first question. */
  readonly heldChats = $derived(this.sortedRelatedChats.filter((chat) => !isUnused(chat)));
  readonly latestActivityAt = $derived(
    [this.wrongbook, ...this.items, ...this.relatedChats].reduce(
      (newest, record) => Math.max(newest, toMilliseconds(record?.updated_at)),
      0,
    ),
  );

  /** What comes up for review, those that are due in front. */
  readonly reviewQueue = $derived.by(() => this.plan.queue.filter(this.#isThere));
  readonly reviewRows = $derived.by(() => {
    const known = new Set(this.items.map(({ id }) => id));
    return this.plan.rows.filter(({ item }) => known.has(item.id));
  });
  readonly dueCount = $derived.by(() => {
    const { queue, dueCount } = this.plan;
    return dueCount - queue.slice(0, dueCount).filter((entry) => !this.#isThere(entry)).length;
  });
  readonly #isThere = ({ item }: ReviewQueueEntry) => !this.#deleted.has(mistakeKey(item.id));

  #isOpen = true;
  readonly #stopFollowing = [
    deleted.subscribe((all) => (this.#deleted = all)),
    follow(this.folderChats),
  ];
  #running: Promise<void> | undefined;
  #next: Promise<void> | undefined;

  constructor(id: string) {
    this.id = id;
    this.plan = new ReviewPlan(id, this.actions);
    this.actions.onGone = () => this.load();
    const known = readPageCache<Known>(this.#cacheKey);
    if (!known?.wrongbook) return;
    this.wrongbook = known.wrongbook;
    this.#stored = known.items;
    this.files = known.files;
    this.folderChats.folderId = known.wrongbook.folder_id ?? '';
    this.folderChats.rows = known.relatedChats as ChatListItem[];
    this.shownChat = this.sortedRelatedChats[0]?.id;
    this.isLoaded = true;
  }

  get #cacheKey() {
    return `wrongbook-detail:${this.id}`;
  }

  async load() {
    this.failure = undefined;
    try {
      await this.reload();
    } catch (failure) {
      this.failure = failure;
      if (this.wrongbook) await this.plan.load(this.items.length);
    }
    this.isLoaded = true;
  }

  /** Exams file mistakes, and teachers comment on them. Nobody has asked for it: a failure says nothing. */
  async renew() {
    if (this.settingsFailure) void this.readSettings();
    if (this.#running) return;
    if (this.failure) return this.reload().catch(() => {});
    if (!this.isFresh) return;
    const known = this.wrongbook;
    const newest = await getWrongbook(this.id).catch(() => known);
    const isSame =
      newest?.updated_at === known?.updated_at && newest?.item_count === known?.item_count;
    await (isSame ? this.plan.renew() : this.reload().catch(() => {}));
  }

  /** Reads all of it again. Whoever asks during a reload gets the next one, since this one may miss the change. */
  reload(): Promise<void> {
    if (!this.#running) return this.#start();
    this.#next ??= this.#running.then(
      () => this.#start(),
      () => this.#start(),
    );
    return this.#next;
  }

  #start() {
    this.#next = undefined;
    const reading = this.#read().finally(() => {
      if (this.#running === reading) this.#running = undefined;
    });
    return (this.#running = reading);
  }

  async #read() {
    const { told } = this.plan;
    const wrongbook = await getWrongbook(this.id);
    const [items, files, folder] = await Promise.all([
      fetchAllWrongbookItems(this.id),
      listWrongbookFiles(this.id),
      this.#readFolder(wrongbook),
    ]);
    if (!this.#isOpen) return;
    this.wrongbook = wrongbook;
    this.#stored = items;
    this.files = Array.isArray(files) ? files : [];
    this.folder = folder;
    this.isFresh = true;
    this.failure = undefined;
    // Unless something was reviewed meanwhile, the mistakes say themselves how they stand.
    if (this.plan.told === told) this.plan.told = {};
    this.#forgetMissing();
    this.#keep();
    await this.plan.load(items.length);
  }

  /** A folder that can't be read has no chats, and an empty one gets its first. */
  async #readFolder({ folder_id, name }: Wrongbook) {
    if (!folder_id || !this.#isOpen) return null;
    const token = readSessionToken();
    this.folderChats.folderId = folder_id;
    const [folder] = await Promise.all([
      getFolderById(token, folder_id).catch(() => null),
      this.folderChats.reload(),
    ]);
    const { rows, failure } = this.folderChats;
    if (failure || rows.length || !this.#isOpen) return folder;
    const title = name || get(i18n).t('New Chat');
    const chat = {
      title,
      models: [],
      params: {},
      files: [],
      history: { messages: {}, currentId: null },
      timestamp: Date.now(),
    };
    placeChat(await createNewChat(token, chat, folder_id));
    return folder;
  }

  #forgetMissing() {
    const known = new Set(this.items.map(({ id }) => id));
    for (const id of this.selectedItemIds) if (!known.has(id)) this.selectedItemIds.delete(id);
    if (this.shownChat !== '' && !this.relatedChats.some(({ id }) => id === this.shownChat)) {
      this.shownChat = this.sortedRelatedChats[0]?.id;
    }
  }

  /** For the next visit. Messages of chats would fill the tab's storage. */
  #keep() {
    const relatedChats = this.relatedChats.map((row) => {
      const { id, title, updated_at, chat } = row;
      return { id, title, updated_at, ...(isUnused(row) && { chat }) };
    });
    const { wrongbook, files } = this;
    writePageCache(this.#cacheKey, { wrongbook, items: this.#stored, files, relatedChats });
  }

  /** Gives a wrongbook that has none its first chat. Answers whether there is one now. */
  startChat() {
    return this.actions.run('startChat', async () => {
      await ensureWrongbookFolder(this.id);
      await this.reload();
    });
  }

  /** What is being written of a mistake; nothing when there is no such mistake, and no words either. */
  draftOf(itemId: string): MistakeDraft | undefined {
    const known = this.#drafts.get(itemId);
    if (known) return known;
    const isNew = itemId === NEW_MISTAKE;
    const item = this.items.find(({ id }) => id === itemId);
    const draft = new MistakeDraft(isNew ? this.id : itemId, item);
    if (!isNew && !draft.item) return undefined;
    this.#drafts.set(itemId, draft);
    return draft;
  }

  /** Words that were given up don't come back; others do. */
  startDraft(itemId: string) {
    this.actions.clear();
    if (this.#drafts.get(itemId)?.isOver) this.#drafts.delete(itemId);
  }

  /** Answers the mistake's id once it is stored. */
  async saveItem(draft: MistakeDraft) {
    if (!draft.form.question.trim() || !draft.form.answer.trim()) {
      this.actions.fail(textKey('Question and answer cannot be empty'));
      return undefined;
    }
    let id: string | undefined;
    await this.actions.run(
      'saveItem',
      async () => {
        const saved = draft.item
          ? await this.#correct(draft.item, draft.form)
          : await createWrongbookItem(this.id, {
              schema: WRONGBOOK_ITEM_SCHEMA,
              data: buildItemDataFromForm(draft.form, undefined, formLabels(get(i18n))),
              meta: { source: 'manual' },
            });
        draft.end();
        id = saved.id;
        if (!draft.item) this.#stored = [saved, ...this.#stored];
        return draft.item ? textKey('Mistake updated') : textKey('Mistake added');
      },
      draft.item ? textKey('Failed to update mistake') : textKey('Failed to add mistake'),
    );
    if (id) void this.#settle();
    return id;
  }

  /** The list has the change already, so it isn't read again, unless a reload on its way may have missed it. */
  async #settle() {
    if (!this.#isOpen) return;
    if (this.#running) return this.load();
    this.#keep();
    await this.plan.load(this.items.length);
  }

  /** Another window may have corrected the same mistake: only what was changed here is laid over it. */
  async #correct(opened: Pick<WrongbookItem, 'id' | 'data' | 'meta'>, form: ItemForm) {
    const { id } = opened;
    const stored = await fetchAllWrongbookItems(this.id);
    const current = stored.find((item) => item.id === id) ?? opened;
    const saved = await updateWrongbookItem(id, {
      schema: WRONGBOOK_ITEM_SCHEMA,
      data: buildItemDataFromForm(
        layFormOver(form, opened, current),
        current,
        formLabels(get(i18n)),
      ),
      meta: { ...current.meta, edited_manually: true },
    });
    this.#stored = stored.map((item) => (item.id === id ? saved : item));
    return saved;
  }

  /** The mistake is gone from the list at once, and from the service when nobody has undone it. */
  deleteItem({ id }: WrongbookItem) {
    this.actions.clear();
    this.selectedItemIds.delete(id);
    deleteWithUndo({
      key: mistakeKey(id),
      message: get(i18n).t('Mistake deleted'),
      commit: () => deleteWrongbookItem(id),
      failure: textKey('Failed to delete mistake'),
      onCommit: () => {
        this.#stored = this.#stored.filter((item) => item.id !== id);
        void this.#settle();
      },
    });
  }

  async readSettings() {
    this.settingsFailure = undefined;
    try {
      const { auto_collect, master_enabled } = await getWrongbookSettings();
      this.autoCollect = !!auto_collect;
      this.autoCollectAvailable = master_enabled !== false;
    } catch (failure) {
      this.settingsFailure = failure;
    }
  }

  async toggleAutoCollect() {
    if (this.isSavingAutoCollect) return;
    this.isSavingAutoCollect = true;
    this.autoCollectFailed = false;
    try {
      const { auto_collect } = await updateWrongbookSettings(!this.autoCollect);
      this.autoCollect = !!auto_collect;
    } catch {
      this.autoCollectFailed = true;
    }
    this.isSavingAutoCollect = false;
  }

  /** Answers whether it was saved. What isn't named stays as it is. */
  rename(changes: WrongbookForm) {
    return this.actions.run(
      'rename',
      async () => {
        const changed = await updateWrongbook(this.id, changes);
        this.wrongbook = { ...this.wrongbook, ...changed };
        this.#keep();
        wrongbookChanged(changed);
        return textKey('Wrongbook saved');
      },
      textKey('Update failed'),
    );
  }

  async delete() {
    await deleteWrongbook(this.id);
    wrongbookDeleted(this.id);
  }

  close() {
    this.#isOpen = false;
    for (const stop of this.#stopFollowing) stop();
  }
}

/** All mistakes, page by page. One that is filed meanwhile moves the rest: some come twice then. */
export async function fetchAllWrongbookItems(id: string): Promise<WrongbookItem[]> {
  const all = new Map<string, WrongbookItem>();
  for (let read = 0; ;) {
    const { items = [], total = 0 } = await listWrongbookItems(id, read, PAGE);
    for (const item of items) all.set(item.id, item);
    read += items.length;
    if (!items.length || read >= total) return [...all.values()];
  }
}
