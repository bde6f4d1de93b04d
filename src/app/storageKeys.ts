import { localStore, sessionStore } from '#base/browserStorage.ts';

/** Names of the browser storage keys that several parts of the client share. */
export const STORAGE_KEYS = {
  locale: 'tn.locale',
  theme: 'tn.theme',
  settings: 'tn.settings',
  version: 'tn.version',
  sidebar: 'tn.sidebar',
  sidebarWidth: 'tn.sidebarWidth',
  chatControlsSize: 'tn.chatControlsSize',
  dismissedBanners: 'tn.dismissedBanners',
  workspaceView: 'tn.workspaceView',
  knowledgeView: 'tn.knowledgeView',
  analyticsPeriod: 'tn.analyticsPeriod',
  draft: 'tn.draft',
  person: 'tn.person',
  selectedModels: 'tn.selectedModels',
  cloneModel: 'tn.clone.model',
  cloneTool: 'tn.clone.tool',
  clonePrompt: 'tn.clone.prompt',
} as const;

type KeyName = keyof typeof STORAGE_KEYS;

const LEGACY_LOCAL_KEYS: Partial<Record<KeyName, string>> = {
  locale: 'locale',
  theme: 'theme',
  settings: 'settings',
  version: 'version',
  sidebar: 'sidebar',
  sidebarWidth: 'sidebarWidth',
  chatControlsSize: 'chatControlsSize',
  dismissedBanners: 'dismissedBannerIds',
  workspaceView: 'workspaceViewOption',
  knowledgeView: 'knowledgeViewOption',
  analyticsPeriod: 'analyticsPeriod',
};

const LEGACY_SESSION_KEYS: Partial<Record<KeyName, string>> = {
  draft: 'chat-input',
  selectedModels: 'selectedModels',
  cloneModel: 'model',
  cloneTool: 'tool',
  clonePrompt: 'prompt',
};

const LEGACY_FOLDER_ENDING = '-folder-state';

/** Holds whether a sidebar folder is open. */
export function folderStateKey(folderId: string): string {
  return `tn.folder.${folderId}`;
}

/** A value under the new name wins. The old one goes only once its value is safe. */
function move(store: typeof localStore, from: string, to: string) {
  const value = store.read(from);
  if (value === null) return;
  if (store.read(to) !== null || store.write(to, value)) store.remove(from);
}

/** Renames what older releases stored. Running it again changes nothing. */
export function migrateLegacyStorageKeys() {
  for (const [name, legacy] of Object.entries(LEGACY_LOCAL_KEYS))
    move(localStore, legacy, STORAGE_KEYS[name as KeyName]);
  for (const [name, legacy] of Object.entries(LEGACY_SESSION_KEYS))
    move(sessionStore, legacy, STORAGE_KEYS[name as KeyName]);
  for (const key of localStore.keys().filter((key) => key.endsWith(LEGACY_FOLDER_ENDING)))
    move(localStore, key, folderStateKey(key.slice(0, -LEGACY_FOLDER_ENDING.length)));
}
