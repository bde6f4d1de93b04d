import { on } from 'svelte/events';
import { goto } from '$app/navigation';
import { NOTICES_CHANGED, refreshNotificationSummary } from '#api/notificationSummary.ts';
import { toInAppPath } from '#app/inAppPath.ts';
import { textKey } from '#base/textKey.ts';
import { PageActions } from '#components/common/pageActions.svelte.ts';

export interface Notice {
  id: string;
  /** As the service knows it; see `pathOf`. */
  target?: string;
  isUnread: boolean;
}

interface Source<T extends Notice> {
  list: () => Promise<{ notices: T[]; unread: number }>;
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
  notices = $state.raw<T[]>([]);
  unread = $state(0);
  isLoading = $state(true);
  /** Why they are not here. */
  failure = $state.raw<unknown>();
  readonly actions = new PageActions();
  #source: Source<T>;
  #loads = 0;

  constructor(source: Source<T>) {
    this.#source = source;
  }

  /** Loads, and follows what happens in other windows. Returns the end of it. */
  open = () => {
    void this.load();
    return on(window, NOTICES_CHANGED, () => void this.#refresh());
  };

  load = async () => {
    this.isLoading = true;
    this.failure = undefined;
    this.actions.clear();
    try {
      await this.#take();
    } catch (failure) {
      this.failure = failure;
    }
    this.isLoading = false;
  };

  /** What is shown stays until the answer is here, and when there is none. */
  #refresh = () => this.#take().catch(() => {});

  async #take() {
    const load = ++this.#loads;
    const { notices, unread } = await this.#source.list();
    // A later answer knows better.
    if (load !== this.#loads) return;
    this.failure = undefined;
    this.notices = notices;
    this.unread = unread;
    void refreshNotificationSummary();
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
