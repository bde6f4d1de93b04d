import type { Json } from './base/http.ts';
import type { Collection } from './base/store.ts';
import type { Setting } from './records.ts';

export interface Banner {
  id: string;
  type: string;
  title: string;
  content: string;
  dismissible: boolean;
  timestamp: number;
}

export interface Suggestion {
  title: [string, string];
  content: string;
}

/** The groups of settings and what they hold until an administrator changes them. */
const initial = {
  policy: {
    ENABLE_SIGNUP: true,
    DEFAULT_USER_ROLE: 'user',
    ENABLE_PHONE_SIGNIN: true,
    ENABLE_EMAIL_CODE: true,
    SHOW_ADMIN_DETAILS: true,
    PENDING_USER_OVERLAY_TITLE: '',
    PENDING_USER_OVERLAY_CONTENT: '',
  } as Json,
  smtp: {
    ENABLE_SMTP: false,
    host: '',
    port: 465,
    username: '',
    password: '',
    sent_from: '',
  } as Json,
  models: {
    DEFAULT_MODELS: 'tarnis-guide',
    DEFAULT_PINNED_MODELS: 'tarnis-guide,tarnis-reason',
    MODEL_ORDER_LIST: [],
  } as { DEFAULT_MODELS: string; DEFAULT_PINNED_MODELS: string; MODEL_ORDER_LIST: string[] },
  tasks: {
    TASK_MODEL: '',
    TASK_MODEL_EXTERNAL: '',
    ENABLE_TITLE_GENERATION: true,
    ENABLE_TAGS_GENERATION: true,
    ENABLE_FOLLOW_UP_GENERATION: true,
    ENABLE_AUTOCOMPLETE_GENERATION: true,
  } as Json,
  banners: [] as Banner[],
  suggestions: [] as Suggestion[],
  cloud: {
    ENABLE_CLOUD_INFERENCE: true,
    CLOUD_INFERENCE_URLS: [] as string[],
    CLOUD_INFERENCE_KEYS: [] as string[],
    CLOUD_INFERENCE_CONFIGS: {} as Record<string, Json>,
  },
};

type Groups = typeof initial;
export type SettingName = keyof Groups;

export class Settings {
  #stored: Collection<Setting>;

  constructor(stored: Collection<Setting>) {
    this.#stored = stored;
  }

  read<Name extends SettingName>(name: Name): Groups[Name] {
    const value = this.#stored.get(name)?.value;
    return (value ?? structuredClone(initial[name])) as Groups[Name];
  }

  write<Name extends SettingName>(name: Name, value: Groups[Name]): Groups[Name] {
    this.#stored.put({ id: name, value });
    return value;
  }

  /** Changes the given fields of a group and keeps the others. */
  merge<Name extends SettingName>(name: Name, fields: Json): Groups[Name] {
    return this.write(name, { ...this.read(name), ...fields } as Groups[Name]);
  }
}
