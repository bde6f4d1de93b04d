import type { Context } from 'hono';
import { isRecord, type Json, MAX_IMPORT_MB, refuse } from './base/http.ts';
import { lifetimeOf } from './base/lifetime.ts';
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

export interface Retrieval {
  ENABLE_RAG_HYBRID_SEARCH: boolean;
  /** How many passages of a knowledge base a model reads for one question. */
  TOP_K: number;
  /** In place of our own words around these passages. */
  RAG_TEMPLATE: string;
  /** Empty for all. */
  ALLOWED_FILE_EXTENSIONS: string[];
  /** Megabytes. */
  FILE_MAX_SIZE: number;
  FILE_MAX_COUNT: number;
  /** Pixels; null leaves pictures as they are. */
  FILE_IMAGE_COMPRESSION_WIDTH: number | null;
  FILE_IMAGE_COMPRESSION_HEIGHT: number | null;
  /** Its key is sealed by the vault. */
  embed_cloud_config: { url: string; key: string };
}

/** Kept for a service that makes vectors. This one finds passages by the words in them. */
export interface Embedding {
  RAG_EMBEDDING_ENGINE: 'builtin' | 'cloud';
  RAG_EMBEDDING_MODEL: string;
  RAG_EMBEDDING_BATCH_SIZE: number;
  ENABLE_ASYNC_EMBEDDING: boolean;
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
  retrieval: Retrieval;
  embedding: Embedding;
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
  retrieval: {
    ENABLE_RAG_HYBRID_SEARCH: false,
    TOP_K: 8,
    RAG_TEMPLATE: '',
    ALLOWED_FILE_EXTENSIONS: [],
    FILE_MAX_SIZE: 100,
    FILE_MAX_COUNT: 10,
    FILE_IMAGE_COMPRESSION_WIDTH: 2048,
    FILE_IMAGE_COMPRESSION_HEIGHT: 2048,
    embed_cloud_config: { url: '', key: '' },
  },
  embedding: {
    RAG_EMBEDDING_ENGINE: 'builtin',
    RAG_EMBEDDING_MODEL: '',
    RAG_EMBEDDING_BATCH_SIZE: 1,
    ENABLE_ASYNC_EMBEDDING: true,
  },
};

/** What a value must look like where its first one doesn't show it; entries of a list are like the first. */
const shapes: { [Name in keyof Groups]?: object } = {
  policy: { FOLDER_MAX_FILE_COUNT: 0 },
  models: { MODEL_ORDER_LIST: [''] },
  banners: [{ id: '', type: '', title: '', content: '', dismissible: true, timestamp: 0 }],
  suggestions: [{ content: '' }],
  cloud: { CLOUD_INFERENCE_URLS: [''], CLOUD_INFERENCE_KEYS: [''] },
  retrieval: { ALLOWED_FILE_EXTENSIONS: [''] },
};

const CHOICES: Record<string, unknown[]> = {
  DEFAULT_USER_ROLE: ['pending', 'user', 'admin'],
  RAG_EMBEDDING_ENGINE: ['builtin', 'cloud'],
};

/** The least and the most that a number may be. */
const RANGES: Record<string, [number, number]> = {
  BATCH_REGISTRATION_IP_LIMIT: [1, Infinity],
  FOLDER_MAX_FILE_COUNT: [0, Infinity],
  port: [1, 65_535],
  TOP_K: [1, 100],
  FILE_MAX_SIZE: [1, MAX_IMPORT_MB],
  FILE_MAX_COUNT: [1, Infinity],
  RAG_EMBEDDING_BATCH_SIZE: [1, Infinity],
};

/** Seconds. Who wrote "1m" for a month must get in again to mend it. */
const SHORTEST_SIGN_IN = 300;

/** What forms call the settings that they let through with a value that is none. */
const NAMES: Record<string, [chinese: string, english: string]> = {
  port: ['SMTP 端口', 'SMTP Port'],
  TOP_K: ['Top K', 'Top K'],
  FILE_MAX_SIZE: ['单个文件的大小上限（MB）', 'Max Upload Size (MB)'],
  AUTOCOMPLETE_GENERATION_INPUT_MAX_LENGTH: [
    '自动补全的输入长度上限',
    'Autocomplete Generation Input Max Length',
  ],
};

/** Emptied, these fields mean that there is no limit. */
const UNLIMITED = ['FILE_IMAGE_COMPRESSION_WIDTH', 'FILE_IMAGE_COMPRESSION_HEIGHT'];

/** Settings that administrators change while the service runs. */
export class Settings {
  #stored: Collection<Setting>;

  constructor(stored: Collection<Setting>) {
    this.#stored = stored;
  }

  read<Name extends keyof Groups>(name: Name): Groups[Name] {
    const first: unknown = initial[name];
    const stored = this.#stored.get(name)?.value ?? first;
    // What an earlier release has stored lacks the settings that are new.
    const value = isRecord(first) && isRecord(stored) ? { ...first, ...stored } : stored;
    return structuredClone(value) as Groups[Name];
  }

  /** Takes over what a form or a file holds, and answers what is stored then. */
  save<Name extends keyof Groups>(c: Context, name: Name, given: unknown): Groups[Name] {
    return this.write(name, this.check(c, name, given));
  }

  /**
   * What would be stored: every setting keeps its type, and its value when nothing is sent for it. An
   * emptied field goes back to its first value.
   */
  check<Name extends keyof Groups>(c: Context, name: Name, given: unknown): Groups[Name] {
    const first: unknown = initial[name];
    const shape = Array.isArray(first) ? shapes[name] : { ...initial[name], ...shapes[name] };
    const value = typed(c, given, shape, first, name);
    return (isRecord(value) ? { ...this.read(name), ...value } : value) as Groups[Name];
  }

  write<Name extends keyof Groups>(name: Name, value: Groups[Name]): Groups[Name] {
    this.#stored.put({ id: name, value });
    return value;
  }
}

/** The value, if it is like the shape. A number may come as the text of its field. */
function typed(c: Context, given: unknown, shape: unknown, first: unknown, name: string): unknown {
  if (shape === undefined) return given;
  if (first !== undefined && (given === null || (given === '' && typeof shape === 'number'))) {
    return UNLIMITED.includes(name) ? null : first;
  }
  const [least, most] = RANGES[name] ?? [-Infinity, Infinity];
  const range = most < Infinity ? `${least}–${most}` : '';
  const [chinese, english] = NAMES[name] ?? [name, name];
  const wrong = () =>
    refuse(
      c,
      400,
      `请检查“${chinese}”${range && `，可以填 ${range}`}。`,
      `Please check “${english}”${range && `: it can be ${range}`}.`,
    );
  if (Array.isArray(shape)) {
    if (!Array.isArray(given)) return wrong();
    return given.map((entry) => typed(c, entry, shape[0], undefined, name));
  }
  if (isRecord(shape)) {
    if (!isRecord(given)) return wrong();
    const known = isRecord(first) ? first : shape;
    const entries = Object.entries(given).filter(([, value]) => value !== undefined);
    return Object.fromEntries(
      entries.map(([key, value]) => [key, typed(c, value, shape[key], known[key], key)]),
    );
  }
  if (typeof shape === 'number') {
    const isNumber = typeof given === 'number' || (typeof given === 'string' && given.trim());
    const number = isNumber ? Number(given) : NaN;
    return Number.isFinite(number) && number >= least && number <= most ? number : wrong();
  }
  const choices = CHOICES[name] ?? [given];
  if (typeof given !== typeof shape || !choices.includes(given)) return wrong();
  if (name === 'JWT_EXPIRES_IN') {
    const lifetime = lifetimeOf(String(given));
    if (lifetime !== null && (lifetime ?? 0) < SHORTEST_SIGN_IN) {
      refuse(
        c,
        400,
        '登录保持的时间请写成 30m、1h、10d 或 -1 这样，至少 5 分钟。',
        'Write how long a sign-in stays valid like 30m, 1h, 10d or -1. It takes at least 5 minutes.',
      );
    }
  }
  return given;
}
