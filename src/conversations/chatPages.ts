import type { ChatListItem, ConversationRow } from '#api/conversations.ts';
import { GrowingList, type ListPage } from '#base/growingList.svelte.ts';

type ReadPage = (page: number) => Promise<ListPage<ChatListItem>>;

/** All pages but the last are equally long: a shorter one says that there are no more. */
function knowingTheLast(read: ReadPage) {
  let longest = 0;
  return async (page: number) => {
    const answer = await read(page);
    const record = Array.isArray(answer) ? { items: answer } : answer;
    const isShort = record.items.length < longest;
    longest = Math.max(longest, record.items.length);
    return isShort ? { ...record, hasMore: false } : record;
  };
}

const newestFirst = (one: ChatListItem, other: ChatListItem) => other.updated_at - one.updated_at;

/** A list of chats, the newest first, that takes each change at once instead of asking for it again. */
export class ChatPages extends GrowingList<ChatListItem> {
  #read: ReturnType<typeof knowingTheLast>;
  #belongs: (chat: ChatListItem) => boolean;
  #refreshing = false;
  /** Changed while an answer was on its way that doesn't know of it. */
  #changed = new Map<string, ChatListItem>();

  constructor(read: ReadPage, belongs: (chat: ChatListItem) => boolean) {
    const knowing = knowingTheLast(read);
    super(({ page }) => knowing(page));
    this.#read = knowing;
    this.#belongs = belongs;
  }

  override async more() {
    await super.more();
    this.#settle();
  }

  override async reload() {
    await super.reload();
    this.#settle();
  }

  override clear() {
    this.#changed.clear();
    super.clear();
  }

  #settle() {
    if (this.loading || this.#refreshing) return;
    for (const chat of this.#changed.values()) this.#put(chat);
    this.#changed.clear();
  }

  /** Puts a chat where it belongs, or takes it off the list. Lists that need it keep what was said in it. */
  place(chat: ChatListItem, _content?: ConversationRow['chat']) {
    if (this.loading || this.#refreshing) this.#changed.set(chat.id, chat);
    this.#put(chat);
  }

  #put(chat: ChatListItem) {
    if (!this.#belongs(chat)) return super.remove(chat.id);
    const others = this.rows.filter(({ id }) => id !== chat.id);
    // What is older than all loaded chats comes with its page.
    const oldest = others.at(-1)?.updated_at ?? (this.pages ? 0 : Infinity);
    const isLoaded = this.complete || chat.updated_at >= oldest;
    this.rows = isLoaded ? [...others, chat].toSorted(newestFirst) : others;
  }

  override remove(id: string) {
    this.#changed.delete(id);
    super.remove(id);
  }

  /** Brings titles, new chats and the order up to date; pages already loaded stay. A failure changes nothing. */
  async refresh() {
    if (!this.pages) return this.reload();
    this.#refreshing = true;
    const answer = await this.#read(1).catch(() => null);
    this.#refreshing = false;
    // Cleared meanwhile.
    if (!this.pages) return;
    if (answer?.hasMore === false) {
      this.rows = answer.items;
      this.complete = true;
    } else if (answer && !this.#join(answer.items)) return this.reload();
    this.#settle();
  }

  /** False when more may have come than this first page shows: no chat on it stands where it stood. */
  #join(newest: ChatListItem[]): boolean {
    const times = new Map(this.rows.map(({ id, updated_at }) => [id, updated_at]));
    const joins = newest.some(({ id, updated_at }) => times.get(id) === updated_at);
    if (!joins && newest.some(({ id }) => !times.has(id))) return false;

    // What should stand among the newest and doesn't is gone.
    const oldest = newest.at(-1)?.updated_at ?? -Infinity;
    const listed = new Set(newest.map(({ id }) => id));
    const rest = this.rows.filter(({ id, updated_at }) => updated_at <= oldest && !listed.has(id));
    this.rows = [...newest, ...rest];
    return true;
  }
}
