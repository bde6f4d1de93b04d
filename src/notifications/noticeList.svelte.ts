import { on } from 'svelte/events';
import { goto } from '$app/navigation';
import { NOTICES_CHANGED, refreshNotificationSummary } from '#api/notificationSummary.ts';
import { toInAppPath } from '#app/inAppPath.ts';
import { Answer } from '#base/answer.svelte.ts';
import { textKey } from '#base/textKey.ts';
import { PageActions } from '#components/common/pageActions.svelte.ts';

export interface Notice {
  id: string;
  /** As the service knows it; see `pathOf`. */
  target?: string;
  isUnread: boolean;
}

interface Known<T extends Notice> {
  notices: T[];
  unread: number;
}
interface Source<T extends Notice> {
  list: () => Promise<Known<T>>;
  read: (id: string) => Promise<unknown>;
  readAll: () => Promise<unknown>;
  remove?: (id: string) => Promise<unknown>;
}

const CENTER = '/notifications-center';
const FORMER_PATHS = ['/notifications', '/teaching-notifications'];

/** Where a notice leads. Other people's actions write its address: one that leaves this client counts as none. */
export function pathOf({ target }: Pick<Notice, 'target'>): string {
  const path = toInAppPath(target) ?? '';
  return FORMER_PATHS.includes(path) ? `${CENTER}?tab=teaching` : path;
}

/** The notices of one source, and what is done with them. */
export class NoticeList<T extends Notice> {
  readonly known: Answer<Known<T>>;
  readonly actions = new PageActions();
  readonly #source: Source<T>;

  constructor(source: Source<T>) {
    this.#source = source;
    this.known = new Answer(source.list);
    this.actions.onGone = () => this.#refresh();
  }

  get unread() {
    return this.known.value?.unread ?? 0;
  }

  /** Loads, and follows what happens in other windows. Returns the end of it. */
  open = () => {
    void this.load();
    return on(window, NOTICES_CHANGED, () => void this.#refresh());
  };

  load = () => {
    this.actions.clear();
    return this.#refresh();
  };

  async #refresh() {
    if (await this.known.load()) void refreshNotificationSummary();
  }

  async #change(change: () => Promise<unknown>) {
    if (this.actions.busy) return false;
    const isDone = await this.actions.run(
      'change',
      async () => void (await change()),
      textKey('Failed to update notification'),
    );
    if (isDone) await this.#refresh();
    return isDone;
  }

  /** Answers what a notice asks. Where that fails, perhaps nobody asks any more. */
  async answer(answer: () => Promise<unknown>) {
    const isDone = await this.#change(answer);
    if (!isDone) await this.#refresh();
    return isDone;
  }

  markRead = ({ id, isUnread }: T) => isUnread && this.#change(() => this.#source.read(id));
  markAllRead = () => this.unread > 0 && this.#change(this.#source.readAll);
  remove = ({ id }: T) => this.#change(async () => this.#source.remove?.(id));

  /** It is read before it leads on: where that fails, one stays and learns why. */
  async follow(notice: T) {
    if (this.actions.busy) return;
    if (notice.isUnread && !(await this.markRead(notice))) return;
    const path = pathOf(notice);
    if (path) await goto(path);
  }
}
