import DatabaseIcon from '@lucide/svelte/icons/database';
import DatabaseZapIcon from '@lucide/svelte/icons/database-backup';
import FileSearchIcon from '@lucide/svelte/icons/file-search';
import MonitorIcon from '@lucide/svelte/icons/monitor';
import SettingsIcon from '@lucide/svelte/icons/settings';
import type { Component } from 'svelte';
import { textKey } from '#base/textKey.ts';
import type { IconComponent } from '#components/common/iconComponent.ts';

/** What every panel may be given. It loads and saves its own data and tells its own failures. */
export interface AdminPanelProps {
  /** Says that the settings are saved. Only for panels that don't say so themselves. */
  saveHandler?: () => void;
}

export interface AdminTab {
  id: string;
  title: string;
  icon: IconComponent;
  /** Further words under which the search finds it. */
  keywords: string[];
  /** What it saves also changes how the client works: the configuration is read again. */
  changesConfig?: boolean;
  /** The panel. */
  load: () => Promise<{ default: Component<AdminPanelProps> | Component }>;
}

/**
 * The administrators' settings, a tab for each panel. In `form/` lies what panels are made of: `AdminForm`,
 * and `storeChanges`, which leaves alone what another administrator has stored meanwhile.
 */
export const ADMIN_TABS: AdminTab[] = [
  {
    id: 'general',
    title: textKey('General'),
    icon: SettingsIcon,
    keywords:
      'general,admin,settings,version,update,language,theme,data,users,roles,authentication,reverse proxy,channels'.split(
        ',',
      ),
    changesConfig: true,
    load: () => import('#administration/general/AdminGeneralSettings.svelte'),
  },
  {
    id: 'models',
    title: textKey('Models'),
    icon: DatabaseIcon,
    keywords:
      'connections,api,base url,key,models,pull,delete,create,edit,model file,gguf,import,export'.split(
        ',',
      ),
    load: () => import('#models/ModelsSettingsPage.svelte'),
  },
  {
    id: 'documents',
    title: textKey('Documents'),
    icon: FileSearchIcon,
    keywords:
      'documents,files,rag,knowledge,upload,embedding,vector db,chunk,overlap,splitter,pdf,ocr,extraction,layout,parser'.split(
        ',',
      ),
    changesConfig: true,
    load: () => import('#administration/documents/AdminDocumentsSettings.svelte'),
  },
  {
    id: 'interface',
    title: textKey('Interface'),
    icon: MonitorIcon,
    keywords:
      'interface,ui,appearance,banners,tasks,prompt suggestions,title generation,tags'.split(','),
    load: () => import('#administration/interface/AdminInterfaceSettings.svelte'),
  },
  {
    id: 'db',
    title: textKey('Database'),
    icon: DatabaseZapIcon,
    keywords: 'database,export,import,backup,chats,users'.split(','),
    load: () => import('#administration/database/AdminDatabaseSettings.svelte'),
  },
];

/** What older links call a tab. */
const FORMER: Record<string, string> = {
  connections: 'models',
  tools: 'models',
  web: 'documents',
  'code-execution': 'general',
  images: 'general',
};

export const presentNameOf = (id: string) => (Object.hasOwn(FORMER, id) ? FORMER[id] : id);
