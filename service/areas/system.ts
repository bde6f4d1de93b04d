/*
 * Tells the client which features, limits and defaults to show, along with the release and who is
 * present. The bootstrap answer mixes fixed values with four groups of settings and the number of
 * accounts, all read at each request. Only the question about updates passes the administrator
 * check here.
 */
import { Hono } from 'hono';
import { administrator, type Visit } from '../base/http.ts';
import type { Platform } from '../platform.ts';

/**
 * Given as both the current and the latest release, so the two are equal in every answer about
 * updates.
 */
const RELEASE = '2.0';

/** What the client asks before it can show anything, and who is here. */
export function system(platform: Platform) {
  return new Hono<Visit>()
    .get('/bootstrap', (c) => c.json(bootstrap(platform)))
    .get('/release', (c) => c.json({ version: RELEASE }))
    .get('/release/updates', administrator, (c) => c.json({ current: RELEASE, latest: RELEASE }))
    .get('/presence', (c) => c.json(platform.realtime.presence()));
}

/**
 * Setting names are translated into the client's own here, so renaming a setting need not reach
 * the client.
 */
function bootstrap({ settings, people }: Platform) {
  const policy = settings.read('policy');
  // Prompt completion is on only for a real true; a missing value or the text 'true' leaves it
  // off.
  const tasks = settings.read('tasks');
  const models = settings.read('models');
  const retrieval = settings.read('retrieval');
  return {
    service: { ready: true, label: 'Tarnis', release: RELEASE },
    accounts: { registered: people.count() },
    authentication: {
      trusted_signin: false,
      session_required: true,
      password_signin: true,
      phone_signin: policy.ENABLE_SMS_AUTH,
      account_creation: policy.ENABLE_SIGNUP,
      email_code: policy.ENABLE_EMAIL_VERIFICATION_CODE,
    },
    capabilities: {
      live_updates: true,
      service_worker: false,
      release_notices: false,
      presence: policy.ENABLE_USER_STATUS,
      prompt_completion: tasks.ENABLE_AUTOCOMPLETE_GENERATION === true,
      folders: policy.ENABLE_FOLDERS,
      moments: policy.ENABLE_TARNIS_MOMENTS,
      personal_api_tokens: policy.ENABLE_API_KEYS,
      wrongbook: true,
      admin_exports: true,
      admin_chat_review: true,
    },
    defaults: {
      models: listOf(models.DEFAULT_MODELS),
      pinned_models: listOf(models.DEFAULT_PINNED_MODELS),
      starter_prompts: settings.read('suggestions'),
    },
    speech: { output: { voice: '', split_rule: 'punctuation' } },
    uploads: {
      max_size_mb: retrieval.FILE_MAX_SIZE,
      max_items: retrieval.FILE_MAX_COUNT,
      media: { available: false, content_types: [] },
      image_resize: {
        width: retrieval.FILE_IMAGE_COMPRESSION_WIDTH,
        height: retrieval.FILE_IMAGE_COMPRESSION_HEIGHT,
      },
    },
    limits: { folder_items: policy.FOLDER_MAX_FILE_COUNT },
    interface: {
      pending_title: policy.PENDING_USER_OVERLAY_TITLE,
      pending_message: policy.PENDING_USER_OVERLAY_CONTENT,
    },
  };
}

/**
 * Splitting an empty text gives one empty entry, which the filter drops: 'a,,b' gives a and b.
 * Spaces around an id are kept.
 */
const listOf = (ids: string) => ids.split(',').filter(Boolean);
