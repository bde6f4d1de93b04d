import { on } from 'svelte/events';
import { derived, get, writable } from 'svelte/store';
import { Failure, isGone, isSignedOut } from '#api/failure.ts';
import {
  createMoment,
  createMomentComment,
  deleteMomentById,
  deleteMomentComment,
  deleteMomentNotification,
  getMomentById,
  getMomentNotifications,
  getMomentsBootstrap,
  getMomentsFeed,
  getUserAlbum,
  likeMoment,
  markMomentNotificationsRead,
  unlikeMoment,
  updateMomentById,
  type Moment,
  type MomentComment,
  type MomentNotification,
  type MomentReplyTarget,
  type MomentUser,
} from '#api/moments.ts';
import { NOTICES_CHANGED } from '#api/notificationSummary.ts';
import { DEFAULT_AVATAR_PATH } from '#api/origin.ts';
import { readPageCache, writePageCache } from '#api/pageCache.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { onSessionEnd } from '#app/endSession.ts';
import { sessionRestored } from '#app/restoredSession.ts';
import { user } from '#app/stores.ts';
import {
  createEmptyMomentDraft,
  creationOf,
  isSamePost,
  MOMENT_DRAFT_KEY,
  normalizeMomentDraft,
  readStoredMomentDraft,
  saveMomentDraft,
  type MomentDraft,
} from '#community/draft.ts';
import { hasLikedMoment, isKnownMomentUser } from '#community/moments.ts';
import { momentsErrorText, MOMENTS_SIGN_IN_REQUIRED } from '#community/momentsErrors.ts';

/** The moments of one person. */
export interface MomentAlbum {
  items: Moment[];
  nextCursor: string | null;
  hasMore: boolean;
  loading: boolean;
  /** An answer has come, or a failure. */
  loaded: boolean;
  error: string;
}

/** Errors are kept as they came; `localizeMomentsError` words them. */
export interface MomentsState {
  /** Everybody met so far: who a moment can be for. */
  users: MomentUser[];
  currentUser: MomentUser;
  /** All that is known, wherever it came from, the newest first. */
  moments: Moment[];
  /** How far back the feed has come: the time of its last moment. What is older came from elsewhere. */
  feedEnd: number;
  nextCursor: string | null;
  hasMore: boolean;
  loading: boolean;
  /** The person has pulled the page down. */
  isRefreshing: boolean;
  notifications: MomentNotification[];
  notificationCursor: string | null;
  notificationHasMore: boolean;
  notificationLoading: boolean;
  unreadCount: number;
  albums: Record<string, MomentAlbum | undefined>;
  draft: MomentDraft;
  /** What was kept of the draft is here. Until then nothing may take its place. */
  isDraftRead: boolean;
  /** What the person has just published. */
  lastInsertedMomentId: string;
  /** There is something to show, if only a failure. */
  initialized: boolean;
  /** False once a call has found no session. */
  authenticated: boolean;
  /** Of the last call that failed, whatever it was. */
  error: string;
  feedError: string;
  notificationError: string;
}

const DEFAULT_MOMENT_USER: MomentUser = {
  id: '',
  nickname: 'Tarnis user',
  avatar: DEFAULT_AVATAR_PATH,
};

const initialState = (): MomentsState => ({
  users: [],
  currentUser: DEFAULT_MOMENT_USER,
  moments: [],
  feedEnd: Infinity,
  nextCursor: null,
  hasMore: true,
  loading: false,
  isRefreshing: false,
  notifications: [],
  notificationCursor: null,
  notificationHasMore: true,
  notificationLoading: false,
  unreadCount: 0,
  albums: {},
  draft: createEmptyMomentDraft(),
  isDraftRead: false,
  lastInsertedMomentId: '',
  initialized: false,
  authenticated: true,
  error: '',
  feedError: '',
  notificationError: '',
});

const emptyAlbum = (): MomentAlbum => ({
  items: [],
  nextCursor: null,
  hasMore: true,
  loading: false,
  loaded: false,
  error: '',
});

const CACHE = 'moments-feed';
const CACHED = ['currentUser', 'users', 'moments', 'nextCursor', 'hasMore', 'unreadCount'] as const;
type CachedFeed = Partial<Pick<MomentsState, (typeof CACHED)[number]>>;

interface Dated {
  id: string;
  createdAt: string | number;
}
const timeOf = ({ createdAt }: Dated) => new Date(createdAt).getTime();

/** What arrives takes the place of what has its id. The newest stands first. */
function upsert<Item extends Dated>(list: Item[], arrived: Item[]): Item[] {
  const known = new Map([...list, ...arrived].map((item) => [item.id, item]));
  return [...known.values()].toSorted((one, other) => timeOf(other) - timeOf(one));
}

/** Who brings no news stays the same record, and the list the same list: every card looks at it. */
function mergeMomentUsers(list: MomentUser[], arrived: (MomentUser | undefined)[]): MomentUser[] {
  const known = new Map(list.map((person) => [person.id, person]));
  let hasNews = false;
  for (const person of arrived.filter(isKnownMomentUser)) {
    const before = known.get(person.id);
    const merged = { ...before, ...person };
    if (JSON.stringify(merged) === JSON.stringify(before)) continue;
    known.set(person.id, merged);
    hasNews = true;
  }
  return hasNews ? [...known.values()] : list;
}

const authorsOf = (moments: Moment[]) => moments.map(({ author }) => author);

/** One page of a list: when it may load, and what becomes of the answer. */
interface PageLoad<Page> {
  list: { loading: boolean; hasMore: boolean };
  replace: boolean;
  begin: () => void;
  ask: (token: string) => Promise<Page>;
  take: (page: Page) => void;
  fail: (error: string) => void;
  /** What "Retry" does. */
  again: () => Promise<void>;
}

/** Milliseconds in which nobody asks again what is new. */
const FRESH_FOR = 10_000;

const newNonce = () => `web-${Date.now()}-${Math.random().toString(36).slice(2, 10)}`;

/**
 * All that the community's pages show of the signed-in person's moments. It outlives the pages, and is
 * emptied whenever the person changes: answers to somebody else's questions never arrive.
 *
 * The moment that is being written is `draft`: `updateDraft` alone changes it, `followDraft` keeps it the
 * same in all windows, and its pictures come by `momentUploads`. `MomentList.svelte` shows moments with all
 * that can be done with them.
 */
class MomentsStore {
  #state = writable(initialState());
  readonly subscribe = this.#state.subscribe;
  /** The runs that all pages share. One that failed is forgotten. */
  #bootstrap: Promise<boolean> | undefined;
  #hydration: Promise<boolean> | undefined;
  /** Rises with each person. */
  #era = 0;
  /** The name under which the draft has been sent. */
  #nonce: string | undefined;
  /** When the first page was read. */
  #newestAt = 0;
  /** Loads that failed and can be repeated, by their list. */
  #failed = new Map<string, () => Promise<unknown>>();

  constructor() {
    const cached = readSessionToken() ? readPageCache<CachedFeed>(CACHE) : undefined;
    if (!cached?.currentUser?.id || !Array.isArray(cached.moments)) return;
    this.#set({
      currentUser: cached.currentUser,
      users: mergeMomentUsers([], cached.users ?? []),
      moments: cached.moments,
      feedEnd: Math.min(...cached.moments.map(timeOf)),
      nextCursor: cached.nextCursor ?? null,
      hasMore: cached.hasMore ?? false,
      unreadCount: cached.unreadCount ?? 0,
      initialized: true,
    });
  }

  get #now() {
    return get(this.#state);
  }
  #set(change: Partial<MomentsState>) {
    this.#state.update((state) => ({ ...state, ...change }));
  }

  // Sessions and calls

  /** Whose draft this is: known at once in the frame, and after the first answer outside of it. */
  get #personId() {
    return get(user)?.id || this.#now.currentUser.id;
  }

  #requireToken(): string {
    const token = readSessionToken();
    if (token) return token;
    this.#missSession();
    throw new Failure(MOMENTS_SIGN_IN_REQUIRED, 401);
  }
  #missSession() {
    this.#set({
      initialized: true,
      authenticated: false,
      loading: false,
      notificationLoading: false,
      isRefreshing: false,
      error: MOMENTS_SIGN_IN_REQUIRED,
    });
  }

  /** Whoever asked for somebody who has left meanwhile hears nothing more. */
  async #ask<Answer>(call: (token: string) => Promise<Answer>): Promise<Answer> {
    const token = this.#requireToken();
    const era = this.#era;
    const silence = new Promise<never>(() => {});
    try {
      const answer = await call(token);
      return era === this.#era ? answer : silence;
    } catch (failure) {
      if (era !== this.#era) return silence;
      if (isSignedOut(failure)) this.#missSession();
      throw failure;
    }
  }

  /** Forgets the person; their draft waits for them on this device. */
  readonly reset = () => {
    this.#era += 1;
    this.#bootstrap = this.#hydration = this.#nonce = undefined;
    this.#newestAt = 0;
    this.#failed.clear();
    this.#state.set(initialState());
  };

  // Opening

  /** Gives false after any failure, and never rejects. Once it has given true, the draft is there. */
  readonly hydrateBootstrap = (force = false): Promise<boolean> => {
    if (this.#bootstrap && !force) return this.#bootstrap;
    const run = this.#run(async () => {
      // A page that begins with the cookie alone gets its token in a moment.
      if (!readSessionToken()) await sessionRestored();
      this.#takeDraft();
      await this.readPerson();
      // Outside the frame only the answer tells whose draft to look for.
      if (!this.#now.isDraftRead) this.#takeDraft();
    });
    this.#bootstrap = run;
    void run.then((done) => {
      if (!done && this.#bootstrap === run) this.#bootstrap = undefined;
    });
    return run;
  };

  /** The same with the first moments and notices. */
  readonly hydrate = (force = false): Promise<boolean> => {
    if (this.#hydration && !force) return this.#hydration;
    const run = this.#run(async () => {
      this.#set({ loading: true, feedError: '' });
      const isOpen = await this.hydrateBootstrap(force);
      this.#set({ loading: false });
      if (!isOpen) {
        // Below the moments of the last visit it stands what went wrong.
        this.#failed.set('feed', () => this.hydrate(true));
        this.#set({ feedError: this.#now.error });
        throw this.#now.error;
      }
      await this.#loadFirstPages();
    });
    this.#hydration = run;
    void run.then((done) => {
      if (!done && this.#hydration === run) this.#hydration = undefined;
    });
    return run;
  };

  async #run(work: () => Promise<void>): Promise<boolean> {
    try {
      await work();
      this.#set({ initialized: true });
      return true;
    } catch (failure) {
      this.#set({ initialized: true, error: momentsErrorText(failure) });
      return false;
    }
  }

  /** Who is signed in, and whom they may know. */
  readonly readPerson = async () => {
    const { currentUser, users = [] } = await this.#ask(getMomentsBootstrap);
    // A tab that the browser has brought back may show what its last person saw.
    const last = this.#now.currentUser.id;
    if (last && last !== currentUser.id) {
      this.#nonce = undefined;
      this.#state.set(initialState());
    }
    this.#set({
      currentUser,
      users: mergeMomentUsers(this.#now.users, [...users, currentUser]),
      authenticated: true,
      error: '',
    });
  };

  async #loadFirstPages() {
    await Promise.all([this.loadFeed(true), this.loadNotifications(true)]);
    const state = this.#now;
    writePageCache(CACHE, Object.fromEntries(CACHED.map((field) => [field, state[field]])));
  }

  readonly refresh = async () => {
    this.#set({ isRefreshing: true });
    try {
      await this.readPerson();
      await this.#loadFirstPages();
    } finally {
      this.#set({ isRefreshing: false });
    }
  };

  // Lists

  async #loadPage<Page>(name: string, load: PageLoad<Page>) {
    this.#requireToken();
    if (load.list.loading || !(load.replace || load.list.hasMore)) return;
    this.#failed.delete(name);
    load.begin();
    try {
      load.take(await this.#ask(load.ask));
    } catch (failure) {
      this.#failed.set(name, load.again);
      load.fail(momentsErrorText(failure));
      throw failure;
    }
  }

  /** Loads once more what has failed, be it the first page, the next one, or all. */
  readonly retryFeed = async () => void (await this.#failed.get('feed')?.());
  readonly retryNotifications = async () => void (await this.#failed.get('notifications')?.());
  readonly retryAlbum = async (userId: string) =>
    void (await this.#failed.get(`album ${userId}`)?.());

  /** The next page, or the first one in place of all. */
  readonly loadFeed = (replace = false): Promise<void> => {
    const { loading, hasMore, nextCursor } = this.#now;
    return this.#loadPage('feed', {
      list: { loading, hasMore },
      replace,
      begin: () => this.#set({ loading: true, feedError: '', ...(replace && { error: '' }) }),
      ask: (token) => getMomentsFeed(token, replace ? null : nextCursor),
      take: ({ items, nextCursor = null, hasMore }) => {
        if (replace) this.#newestAt = Date.now();
        this.#set({
          users: mergeMomentUsers(this.#now.users, authorsOf(items)),
          moments: upsert(replace ? [] : this.#now.moments, items),
          feedEnd: Math.min(replace ? Infinity : this.#now.feedEnd, ...items.map(timeOf)),
          nextCursor,
          hasMore,
          loading: false,
          initialized: true,
          authenticated: true,
          error: '',
          feedError: '',
        });
      },
      fail: (error) => this.#set({ loading: false, initialized: true, error, feedError: error }),
      again: () => this.loadFeed(replace),
    });
  };
  readonly loadMore = () => this.loadFeed();

  /**
   * Asks quietly what others have written meanwhile. Gives how to take it in, for whoever reads has a place
   * to keep. With more of it than one page holds, the feed has to begin anew.
   */
  readonly readNews = async () => {
    if (this.#now.loading || Date.now() - this.#newestAt < FRESH_FOR) return;
    this.#newestAt = Date.now();
    void this.loadNotifications(true).catch(() => {});
    const before = new Set(this.#now.moments.map(({ id }) => id));
    const page = await this.#ask((token) => getMomentsFeed(token, null));
    const { items, nextCursor = null, hasMore } = page;
    const times = items.map(timeOf);
    const [oldest, newest] = [Math.min(...times), Math.max(...times)];
    return ({ mayBeginAnew }: { mayBeginAnew: boolean }) => {
      const { moments, users } = this.#now;
      const joins = moments.some(({ id }) => items.some((item) => item.id === id));
      if (!joins && !mayBeginAnew) return;
      // What the page should hold and doesn't has been deleted. Something newer may have come meanwhile.
      const others = moments.filter(
        (one) => timeOf(one) < oldest || (timeOf(one) > newest && !before.has(one.id)),
      );
      this.#set({
        users: mergeMomentUsers(users, authorsOf(items)),
        moments: upsert(joins ? others : [], items),
        ...(!joins && { nextCursor, hasMore, feedEnd: oldest }),
      });
    };
  };

  readonly loadNotifications = (replace = false): Promise<void> => {
    const { notificationLoading, notificationHasMore, notificationCursor } = this.#now;
    return this.#loadPage('notifications', {
      list: { loading: notificationLoading, hasMore: notificationHasMore },
      replace,
      begin: () => this.#set({ notificationLoading: true, notificationError: '' }),
      ask: (token) => getMomentNotifications(token, replace ? null : notificationCursor),
      take: ({ items, nextCursor = null, hasMore, unreadCount }) =>
        this.#set({
          users: mergeMomentUsers(
            this.#now.users,
            items.map(({ fromUser }) => fromUser),
          ),
          notifications: upsert(replace ? [] : this.#now.notifications, items),
          notificationCursor: nextCursor,
          notificationHasMore: hasMore,
          notificationLoading: false,
          unreadCount,
          error: '',
          notificationError: '',
        }),
      fail: (error) => this.#set({ notificationLoading: false, error, notificationError: error }),
      again: () => this.loadNotifications(replace),
    });
  };
  readonly loadMoreNotifications = () => this.loadNotifications();
  /** For a page that shows them, or how many are unread. Returns the way to stop. */
  readonly followNotifications = () =>
    on(window, NOTICES_CHANGED, () => {
      if (this.#now.initialized) void this.#renewNotifications().catch(() => {});
    });
  /** What is older than the first page stays for whoever has read so far. */
  async #renewNotifications() {
    const page = await this.#ask((token) => getMomentNotifications(token, null));
    const { items, nextCursor = null, hasMore, unreadCount } = page;
    const { users, notifications } = this.#now;
    const oldest = Math.min(...items.map(timeOf));
    const goesOn = hasMore && notifications.some(({ id }) => items.some((item) => item.id === id));
    const older = goesOn ? notifications.filter((notice) => timeOf(notice) <= oldest) : [];
    this.#set({
      users: mergeMomentUsers(
        users,
        items.map(({ fromUser }) => fromUser),
      ),
      notifications: upsert(older, items),
      unreadCount,
      ...(!goesOn && { notificationCursor: nextCursor, notificationHasMore: hasMore }),
    });
  }

  #setAlbum(userId: string, change: Partial<MomentAlbum>) {
    const { albums } = this.#now;
    const album = { ...(albums[userId] ?? emptyAlbum()), ...change };
    this.#set({ albums: { ...albums, [userId]: album } });
  }

  readonly loadAlbum = async (userId: string, replace = false): Promise<void> => {
    if (!userId) return;
    const album = this.#now.albums[userId] ?? emptyAlbum();
    await this.#loadPage(`album ${userId}`, {
      list: album,
      replace,
      begin: () => this.#setAlbum(userId, { loading: true, error: '' }),
      ask: (token) => getUserAlbum(token, userId, replace ? null : album.nextCursor),
      take: ({ items, nextCursor = null, hasMore }) => {
        const known = replace ? [] : (this.#now.albums[userId]?.items ?? []);
        this.#setAlbum(userId, {
          items: upsert(known, items),
          nextCursor,
          hasMore,
          loading: false,
          loaded: true,
          error: '',
        });
        this.#set({
          users: mergeMomentUsers(this.#now.users, authorsOf(items)),
          // The picture view looks moments up here.
          moments: upsert(this.#now.moments, items),
          error: '',
        });
      },
      fail: (error) => {
        this.#setAlbum(userId, { loading: false, loaded: true, error });
        this.#set({ error });
      },
      again: () => this.loadAlbum(userId, replace),
    });
  };
  readonly loadMoreAlbum = (userId: string) => this.loadAlbum(userId);

  // Drafts

  #takeDraft() {
    if (!this.#personId) return;
    const kept = readStoredMomentDraft(this.#personId);
    this.#set({ isDraftRead: true });
    // Where nothing could be kept, only this page has it.
    if (!kept) return;
    this.#nonce = kept.nonce;
    if (!isSamePost(kept.draft, this.#now.draft)) this.#set({ draft: kept.draft });
  }
  /** All windows write the same draft. Returns the way to stop. */
  readonly followDraft = () => {
    this.#takeDraft();
    return on(window, 'storage', ({ key }) => {
      if (key?.endsWith(MOMENT_DRAFT_KEY)) this.#takeDraft();
    });
  };
  #keepDraft() {
    saveMomentDraft(this.#personId, { draft: this.#now.draft, nonce: this.#nonce });
  }
  #setDraft(draft: MomentDraft) {
    // Under its old name a changed post would be taken for the one before.
    if (!isSamePost(draft, this.#now.draft)) this.#nonce = undefined;
    this.#set({ draft });
    this.#keepDraft();
  }

  /** A field that is there and `undefined` is emptied. */
  readonly updateDraft = (change: Partial<MomentDraft>) =>
    this.#setDraft(normalizeMomentDraft({ ...this.#now.draft, ...change }));
  readonly clearDraft = () => this.#setDraft(createEmptyMomentDraft());

  // Moments

  /** Wherever the moment is shown, it is shown as the service has it now. */
  #apply(moment: Moment): Moment {
    const { albums, users, moments } = this.#now;
    for (const [userId, album] of Object.entries(albums)) {
      if (album?.items.some(({ id }) => id === moment.id))
        this.#setAlbum(userId, { items: upsert(album.items, [moment]) });
    }
    this.#set({
      users: mergeMomentUsers(users, [moment.author]),
      moments: upsert(moments, [moment]),
      error: '',
    });
    return moment;
  }

  /**
   * A call about one moment. What is gone meanwhile, or not for this person any more, leaves all lists.
   * Where somebody has typed something it stays, with their words.
   */
  async #askAbout<Answer>(id: string, call: (token: string) => Promise<Answer>): Promise<Answer> {
    try {
      return await this.#ask(call);
    } catch (failure) {
      if (isGone(failure)) await this.fetchMoment(id).catch(() => {});
      throw failure;
    }
  }

  #drop(id: string) {
    const without = (list: Moment[]) => list.filter((moment) => moment.id !== id);
    for (const [userId, album] of Object.entries(this.#now.albums)) {
      if (album) this.#setAlbum(userId, { items: without(album.items) });
    }
    this.#set({ moments: without(this.#now.moments), error: '' });
  }

  /** Publishes a draft. Sent again after a lost answer, it is still one post. */
  readonly addMoment = async (draft: MomentDraft): Promise<Moment> => {
    this.#requireToken();
    this.#setDraft(normalizeMomentDraft(draft));
    const client_nonce = (this.#nonce ??= newNonce());
    this.#keepDraft();
    const sent = this.#now.draft;
    const creation = { ...creationOf(sent), client_nonce };
    const moment = await this.#ask((token) => createMoment(token, creation));
    // What was written since then is another post.
    if (isSamePost(sent, this.#now.draft)) this.clearDraft();
    const { items = [] } = this.#now.albums[moment.userId] ?? {};
    this.#setAlbum(moment.userId, { items: upsert(items, [moment]) });
    this.#apply(moment);
    this.#set({ lastInsertedMomentId: moment.id });
    return moment;
  };

  readonly fetchMoment = async (id: string) => {
    try {
      return this.#apply(await this.#ask((token) => getMomentById(token, id)));
    } catch (failure) {
      if (isGone(failure)) this.#drop(id);
      throw failure;
    }
  };

  readonly updateMoment = async (id: string, changes: { content?: string }) =>
    this.#apply(await this.#ask((token) => updateMomentById(token, id, changes)));

  readonly deleteMoment = async (id: string) => {
    try {
      await this.#askAbout(id, (token) => deleteMomentById(token, id));
    } catch (failure) {
      // Another window may have been faster.
      if (!isGone(failure) || this.#now.moments.some((moment) => moment.id === id)) throw failure;
    }
    this.#drop(id);
  };

  readonly toggleLike = async (id: string) => {
    const { moments, currentUser } = this.#now;
    const moment = moments.find((known) => known.id === id);
    const change = moment && hasLikedMoment(moment, currentUser.id) ? unlikeMoment : likeMoment;
    return this.#apply(await this.#askAbout(id, (token) => change(token, id)));
  };

  /** Gives null, and sends nothing, when there are no words. */
  readonly addComment = async (
    momentId: string,
    text: string,
    replyTo?: MomentReplyTarget | null,
  ): Promise<MomentComment | null> => {
    const content = text.trim();
    if (!content) return null;
    const comment = { content, parent_comment_id: replyTo?.id };
    const moment = await this.#ask((token) => createMomentComment(token, momentId, comment));
    return this.#apply(moment).comments.at(-1) ?? null;
  };

  readonly deleteComment = async (momentId: string, commentId: string) =>
    this.#apply(
      await this.#askAbout(momentId, (token) => deleteMomentComment(token, momentId, commentId)),
    );

  // Notices

  #markRead(isMeant: (notice: MomentNotification) => boolean, unreadCount: number) {
    const notifications = this.#now.notifications.map((notice) =>
      isMeant(notice) ? { ...notice, isRead: true } : notice,
    );
    this.#set({ notifications, unreadCount });
  }

  readonly markNotificationRead = async (id: string) => {
    const { unreadCount } = await this.#ask((token) =>
      markMomentNotificationsRead(token, { ids: [id] }),
    );
    this.#markRead((notice) => notice.id === id, unreadCount);
  };

  readonly markAllNotificationsRead = async () => {
    const { unreadCount } = await this.#ask((token) =>
      markMomentNotificationsRead(token, { all: true }),
    );
    this.#markRead(() => true, unreadCount);
  };

  readonly deleteNotification = async (id: string) => {
    const { unreadCount } = await this.#ask((token) => deleteMomentNotification(token, id));
    const notifications = this.#now.notifications.filter((notice) => notice.id !== id);
    this.#set({ notifications, unreadCount });
  };
}

export const momentsStore = new MomentsStore();
/** The feed without gaps: single moments and those of albums wait until it comes to them. */
export const visibleMomentsStore = derived(momentsStore, ({ moments, feedEnd, hasMore }) =>
  hasMore ? moments.filter((moment) => timeOf(moment) >= feedEnd) : moments,
);

onSessionEnd(momentsStore.reset);
let looks = '';
user.subscribe((person) => {
  const before = looks;
  looks = person ? JSON.stringify([person.name, person.bio, person.profile_image_url]) : '';
  const { currentUser } = get(momentsStore);
  if (!person || !currentUser.id) return;
  // What this tab kept of its last visit may be somebody else's.
  if (currentUser.id !== person.id) momentsStore.reset();
  else if (before && before !== looks) void momentsStore.readPerson().catch(() => {});
});
