import { isRecord, type Json, textOf } from './base/http.ts';
import type { Store } from './base/store.ts';

export interface Person {
  id: string;
  /** Empty for accounts that only know a phone number. */
  email: string;
  phone: string;
  name: string;
  role: 'admin' | 'user' | 'pending';
  /** The part the person plays at school; decides what the demo school grants. */
  part: 'principal' | 'teacher' | 'student' | 'parent' | null;
  password: string | null;
  must_change_password: boolean;
  login_enabled: boolean;
  avatar: string;
  bio: string;
  gender: string;
  birth_date: string | null;
  info: Json;
  presence: { emoji?: string; message?: string; valid_until?: number | null };
  settings: Json;
  timezone: string;
  /** Fingerprint of the personal API key, and the key itself, sealed by the vault. */
  api_key_id: string | null;
  api_key: string;
  created_at: number;
  updated_at: number;
  last_active_at: number;
}

export interface Session {
  /** Fingerprint of the token. */
  id: string;
  owner: string;
  agent: string;
  created_at: number;
  last_active_at: number;
  /** Null for a session that never ends by itself. */
  expires_at: number | null;
}

/** A chat without its messages, so that lists stay quick however long the chats are. */
export interface Chat {
  id: string;
  owner: string;
  title: string;
  folder_id: string | null;
  pinned: boolean;
  archived: boolean;
  share_id: string | null;
  tags: string[];
  meta: Json;
  created_at: number;
  updated_at: number;
}

export interface ChatContent {
  id: string;
  chat: Json;
}

/** A chat as it was when its owner shared it. */
export interface SharedChat extends ChatContent {
  owner: string;
  title: string;
  updated_at: number;
}

export interface Folder {
  id: string;
  owner: string;
  name: string;
  parent_id: string | null;
  is_expanded: boolean;
  meta: Json;
  data: Json;
  created_at: number;
  updated_at: number;
}

export interface Resource {
  id: string;
  owner: string;
  filename: string;
  meta: { name: string; size: number; content_type: string; [more: string]: unknown };
  data: { status: 'pending' | 'completed' | 'failed'; content?: string; error?: string };
  created_at: number;
  updated_at: number;
}

export interface KnowledgeBase {
  id: string;
  owner: string;
  name: string;
  description: string;
  file_ids: string[];
  /** Null is open to everybody. */
  access_control: Json | null;
  created_at: number;
  updated_at: number;
}

/** Something that somebody is told, and may read or not. */
export interface Notice {
  id: string;
  owner: string;
  source: 'learning' | 'engagement' | 'community';
  category: string;
  title: string;
  text: string;
  /** A path of the client. */
  link: string;
  read_at: number | null;
  created_at: number;
}

/** One group of settings that administrators change while the service runs. */
export interface Setting {
  id: string;
  value: unknown;
}

export interface StoredModel {
  id: string;
  owner: string;
  base_model_id: string | null;
  name: string;
  is_active: boolean;
  meta: Json;
  params: Json;
  access_control: Json | null;
  created_at: number;
  updated_at: number;
}

function textOfChat({ title }: Chat, content: ChatContent | undefined) {
  const history = content?.chat.history;
  const messages = isRecord(history) && isRecord(history.messages) ? history.messages : {};
  const texts = Object.values(messages).map((message) =>
    isRecord(message) ? textOf(message.content) : '',
  );
  return [title, ...texts].join('\n');
}

export function openCollections(store: Store) {
  const byOwner = { indexes: [['owner' as const]] };
  const chatContents = store.collection<ChatContent>('chatContents');
  return {
    people: store.collection<Person>('people'),
    sessions: store.collection<Session>('sessions', byOwner),
    chats: store.collection<Chat>('chats', {
      indexes: [['owner', 'updated_at', 'archived', 'pinned', 'folder_id']],
      search: { within: 'owner', text: (chat) => textOfChat(chat, chatContents.get(chat.id)) },
    }),
    chatContents,
    sharedChats: store.collection<SharedChat>('sharedChats', byOwner),
    folders: store.collection<Folder>('folders', byOwner),
    resources: store.collection<Resource>('resources', byOwner),
    knowledgeBases: store.collection<KnowledgeBase>('knowledgeBases'),
    notices: store.collection<Notice>('notices', byOwner),
    settingGroups: store.collection<Setting>('settings'),
    models: store.collection<StoredModel>('models'),
  };
}

export type Collections = ReturnType<typeof openCollections>;
