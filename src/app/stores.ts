import type { Socket } from 'socket.io-client';
import { get, writable, type Writable } from 'svelte/store';
import type { CatalogModel } from '#api/assistants.ts';
import type { ChatFolder } from '#api/chatFolders.ts';
import type { ChatListItem, ChatTag } from '#api/conversations.ts';
import { APP_TITLE } from '#api/origin.ts';
import type { Banner } from '#api/runtimeSettings.ts';
import type { AppConfig, SessionUser } from '#api/session.ts';
import type { UserSettings } from '#app/settingsRecord.ts';
import { sessionStore } from '#base/browserStorage.ts';
import { parseJson } from '#base/records.ts';

// Session, service and realtime

/** Unset until the service has answered, and for good when it never did. */
export const config = writable<AppConfig | undefined>();
/** undefined: the session is still being restored, or there was none to restore. null: signed out. */
export const user = writable<SessionUser | null | undefined>();
/** The user's interface settings. They are written through `#settings/userSettings.ts` alone. */
export const settings = writable<UserSettings>({});
export const TARNIS_NAME = writable(APP_TITLE);
export const TARNIS_VERSION = writable<string | null>(null);
export const socket = writable<Socket | null>(null);
/** True before the first connection, so that only a lost one is reported. */
export const socketConnected = writable(true);
export const realtimeOnline = writable<boolean | null>(null);
export const isLastActiveTab = writable(true);
export const playingNotificationSound = writable(false);

// Interface

export type ThemeChoice = 'light' | 'dark' | 'system';
export type WindowToolbarContext = { kind: 'model' } | { kind: 'title'; label: string };

/** What the open chat lets the window toolbar do. */
export interface WindowToolbarChat {
  initNewChat: () => void;
  onSaveTempChat: () => void;
  /** The next chat is temporary, or no longer. A chat in which nothing was asked yet becomes that one. */
  onModeChange: () => void;
  chatId: string | null;
  chatTitle: string | null;
  shareEnabled: boolean;
  /** Where the chat lies. */
  place?: Pick<ChatListItem, 'folder_id' | 'archived'> | null;
}

export const mobile = writable(false);
export const theme = writable<ThemeChoice>('system');
export const showSidebar = writable(false);
export const sidebarWidth = writable(260);
export const showChatHistory = writable(false);
export const showSearch = writable(false);
export const showSettings = writable(false);
export const showShortcuts = writable(false);
export const showArchivedChats = writable(false);
export const windowToolbarContext = writable<WindowToolbarContext | null>(null);
export const windowToolbarChat = writable<WindowToolbarChat | null>(null);
export const shortCodesToEmojis = writable<Record<string, string>>({});
export const banners = writable<Banner[]>([]);

// Chats. The lists are written through `#conversations/chatLists.ts` alone.

export const chats = chatListStore();
export const currentChatPage = writable(1);
export const scrollPaginationEnabled = writable(false);
export const pinnedChats = writable<ChatListItem[]>([]);
export const tags = writable<ChatTag[]>([]);
export const folders = writable<ChatFolder[]>([]);
export const selectedFolder = writable<ChatFolder | null>(null);
/** Of the chat on screen. They are empty without one, and what is written to them goes to its page. */
export { chatId, chatSelectedModels, chatTitle } from '#app/openChat.svelte.ts';
/** null: the person has switched it off against their own default. */
export const temporaryChatEnabled = writable<boolean | null>(false);
export const models = writable<CatalogModel[]>([]);
export const audioQueue = writable<unknown>(null);
export const chatArtifacts = writable<{ type: 'iframe' | 'svg'; content: string }[] | null>(null);

// A reload shows the chats of this tab's last visit before the service has answered.

const CACHE_PREFIX = 'tarnis.chats.cache.v1:';
const CACHED_CHATS = 300;

export type ChatListCacheEntry = Pick<ChatListItem, 'id' | 'title' | 'updated_at'>;

function writeChatListCache(userId: string | undefined, list: ChatListItem[] | null | undefined) {
  if (!userId || !Array.isArray(list)) return;
  const entries = list.slice(0, CACHED_CHATS).map(({ id, title, updated_at }) => {
    return { id, title: title ?? '', updated_at };
  });
  const key = CACHE_PREFIX + userId;
  // An old copy is worse than none.
  if (!sessionStore.write(key, JSON.stringify(entries))) sessionStore.remove(key);
}

export function readChatListCache(userId: string): ChatListCacheEntry[] | null {
  const list = userId && parseJson(sessionStore.read(CACHE_PREFIX + userId), null);
  return Array.isArray(list) ? list : null;
}

/** null: not loaded yet. */
function chatListStore(): Writable<ChatListItem[] | null> {
  const { subscribe, set } = writable<ChatListItem[] | null>(null);
  const store: Writable<ChatListItem[] | null> = {
    subscribe,
    set(list) {
      writeChatListCache(get(user)?.id, list);
      set(list);
    },
    update: (change) => store.set(change(get(store))),
  };
  return store;
}

// The toolbar's centre belongs to the page that claimed it last.

let toolbarOwner: object | null = null;

export function claimWindowToolbarContext(owner: object, context: WindowToolbarContext) {
  toolbarOwner = owner;
  windowToolbarContext.set(context);
}

/** A page that goes away after another one has claimed the toolbar changes nothing. */
export function releaseWindowToolbarContext(owner: object) {
  if (toolbarOwner !== owner) return;
  toolbarOwner = null;
  windowToolbarContext.set(null);
}
