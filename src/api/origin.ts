const trimmed = (origin: string | undefined) => (origin ?? '').trim().replace(/\/+$/, '');

/** Where the service answers: the page's own origin, unless the build names another. */
export const API_ORIGIN =
  trimmed(import.meta.env.VITE_SERVICE_ORIGIN) || (globalThis.location?.origin ?? '');
/** The page comes from another origin: the session's cookie, which belongs to the service, is no help there. */
export const isServedElsewhere = API_ORIGIN !== (globalThis.location?.origin ?? '');
/** The origin of links that people hand to others. */
export const PUBLIC_WEB_ORIGIN = trimmed(import.meta.env.VITE_PUBLIC_WEB_ORIGIN) || API_ORIGIN;

export const PLATFORM_API_BASE = `${API_ORIGIN}/tarnis/platform/v2`;
export const SYSTEM_API_BASE = `${API_ORIGIN}/tarnis/system/v1`;
export const INFERENCE_CLOUD_BASE = `${API_ORIGIN}/tarnis/inference/cloud`;
export const INFERENCE_RUNTIME_BASE = `${API_ORIGIN}/tarnis/inference/runtime`;
export const SEARCH_API_BASE = `${PLATFORM_API_BASE}/search`;
export const REALTIME_PATH = '/tarnis/realtime';

/** Where people write with praise, trouble and ideas. */
export const FEEDBACK_EMAIL =
  import.meta.env.VITE_FEEDBACK_EMAIL?.trim() || 'feedback@tarnis.local';

export const APP_TITLE = 'Tarnis AI';
export const APP_VERSION = '2.0';

// Paths on an origin: put API_ORIGIN in front where an absolute address is needed.
export const DEFAULT_AVATAR_PATH = '/static/tarnis-default-avatar.svg';
export const IMAGE_UNAVAILABLE_PATH = '/tarnis/media/image-unavailable.svg';
export const NOTICE_SOUND_PATH = '/tarnis/sounds/notice.mp3';
export const USER_IMPORT_TEMPLATE_PATH = '/static/tarnis-user-import-template.csv';
export const EMOJI_GLYPHS_PATH = '/tarnis/emoji-glyphs';
export const EXPORT_FONT_PATH = '/tarnis/typefaces/TarnisSans-Export-Regular.ttf';
export const EXPORT_SIGNS_PATH = '/tarnis/typefaces/TarnisSans-Export-Signs.ttf';

/** A longer pasted text (in characters) becomes a file, where the user has chosen so. */
export const LARGE_TEXT_FILE_THRESHOLD = 1000;
