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

export interface Policy {
  DEFAULT_USER_ROLE: 'pending' | 'user' | 'admin';
  ENABLE_SIGNUP: boolean;
  ENABLE_SMS_AUTH: boolean;
  ENABLE_EMAIL_VERIFICATION_CODE: boolean;
  ENABLE_BATCH_REGISTRATION_MODE: boolean;
  BATCH_REGISTRATION_IP_LIMIT: number;
  SHOW_ADMIN_DETAILS: boolean;
  ADMIN_EMAIL: string;
  PENDING_USER_OVERLAY_TITLE: string;
  PENDING_USER_OVERLAY_CONTENT: string;
  ENABLE_API_KEYS: boolean;
  ENABLE_API_KEYS_ENDPOINT_RESTRICTIONS: boolean;
  API_KEYS_ALLOWED_ENDPOINTS: string;
  JWT_EXPIRES_IN: string;
  ENABLE_TARNIS_MOMENTS: boolean;
  ENABLE_FOLDERS: boolean;
  FOLDER_MAX_FILE_COUNT: number | null;
  ENABLE_USER_STATUS: boolean;
}

export interface ModelDefaults {
  DEFAULT_MODELS: string;
  DEFAULT_PINNED_MODELS: string;
  MODEL_ORDER_LIST: string[];
}

export interface CloudSettings {
  ENABLE_CLOUD_INFERENCE: boolean;
  CLOUD_INFERENCE_URLS: string[];
  /** Sealed by the vault. */
  CLOUD_INFERENCE_KEYS: string[];
  CLOUD_INFERENCE_CONFIGS: Record<string, Json>;
}

interface Groups {
  policy: Policy;
  /** Its password is sealed by the vault. */
  smtp: {
    ENABLE_SMTP: boolean;
    host: string;
    port: number | string;
    username: string;
    password: string;
    sent_from: string;
  };
  models: ModelDefaults;
  tasks: Json;
  banners: Banner[];
  suggestions: Suggestion[];
  cloud: CloudSettings;
}

/** What each group holds until an administrator changes it. */
const initial: Groups = {
  policy: {
    DEFAULT_USER_ROLE: 'user',
    ENABLE_SIGNUP: true,
    ENABLE_SMS_AUTH: true,
    ENABLE_EMAIL_VERIFICATION_CODE: true,
    ENABLE_BATCH_REGISTRATION_MODE: false,
    BATCH_REGISTRATION_IP_LIMIT: 100,
    SHOW_ADMIN_DETAILS: true,
    ADMIN_EMAIL: '',
    PENDING_USER_OVERLAY_TITLE: '',
    PENDING_USER_OVERLAY_CONTENT: '',
    ENABLE_API_KEYS: true,
    ENABLE_API_KEYS_ENDPOINT_RESTRICTIONS: false,
    API_KEYS_ALLOWED_ENDPOINTS: '',
    JWT_EXPIRES_IN: '30d',
    ENABLE_TARNIS_MOMENTS: true,
    ENABLE_FOLDERS: true,
    FOLDER_MAX_FILE_COUNT: null,
    ENABLE_USER_STATUS: true,
  },
  smtp: {
    ENABLE_SMTP: false,
    host: '',
    port: 587,
    username: '',
    password: '',
    sent_from: '',
  },
  models: {
    DEFAULT_MODELS: 'Tarnis-Max-v1',
    DEFAULT_PINNED_MODELS: 'Tarnis-Max-v1,math-companion',
    MODEL_ORDER_LIST: [],
  },
  tasks: {
    TASK_MODEL: '',
    TASK_MODEL_EXTERNAL: '',
    ENABLE_TITLE_GENERATION: true,
    TITLE_GENERATION_PROMPT_TEMPLATE: '',
    ENABLE_FOLLOW_UP_GENERATION: true,
    FOLLOW_UP_GENERATION_PROMPT_TEMPLATE: '',
    ENABLE_AUTOCOMPLETE_GENERATION: true,
    AUTOCOMPLETE_GENERATION_INPUT_MAX_LENGTH: -1,
    TAGS_GENERATION_PROMPT_TEMPLATE: '',
    ENABLE_TAGS_GENERATION: true,
    ENABLE_SEARCH_QUERY_GENERATION: true,
    ENABLE_RETRIEVAL_QUERY_GENERATION: true,
    QUERY_GENERATION_PROMPT_TEMPLATE: '',
    TOOLS_FUNCTION_CALLING_PROMPT_TEMPLATE: '',
    VOICE_MODE_PROMPT_TEMPLATE: '',
  },
  banners: [],
  suggestions: [],
  cloud: {
    ENABLE_CLOUD_INFERENCE: true,
    CLOUD_INFERENCE_URLS: [],
    CLOUD_INFERENCE_KEYS: [],
    CLOUD_INFERENCE_CONFIGS: {},
  },
};

/** Settings that administrators change while the service runs. */
export class Settings {
  #stored: Collection<Setting>;

  constructor(stored: Collection<Setting>) {
    this.#stored = stored;
  }

  read<Name extends keyof Groups>(name: Name): Groups[Name] {
    const stored = this.#stored.get(name);
    return structuredClone(stored ? (stored.value as Groups[Name]) : initial[name]);
  }

  write<Name extends keyof Groups>(name: Name, value: Groups[Name]): Groups[Name] {
    this.#stored.put({ id: name, value });
    return value;
  }

  /** Changes the given fields of a group and keeps the others. */
  merge<Name extends 'policy' | 'models' | 'tasks'>(name: Name, fields: Json): Groups[Name] {
    return this.write(name, { ...this.read(name), ...fields });
  }
}
