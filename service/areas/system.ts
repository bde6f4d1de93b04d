import { Hono } from 'hono';
import { administrator, type Visit } from '../base/http.ts';
import type { Platform } from '../platform.ts';

export const RELEASE = '2.0';

/** What the client asks before it can show anything, and who is here. */
export function system(platform: Platform) {
  return new Hono<Visit>()
    .get('/bootstrap', (c) => c.json(bootstrap(platform)))
    .get('/release', (c) => c.json({ version: RELEASE }))
    .get('/release/updates', administrator, (c) => c.json({ current: RELEASE, latest: RELEASE }))
    .get('/presence', (c) => c.json(platform.realtime.presence()));
}

function bootstrap({ settings, people }: Platform) {
  const policy = settings.read('policy');
  const models = settings.read('models');
  return {
    service: { ready: true, label: 'Tarnis', release: RELEASE },
    setup: { onboarding: false },
    accounts: { registered: people.all().length },
    authentication: {
      trusted_signin: false,
      session_required: true,
      password_signin: true,
      phone_signin: policy.ENABLE_PHONE_SIGNIN === true,
      account_creation: policy.ENABLE_SIGNUP === true,
      email_code: policy.ENABLE_EMAIL_CODE === true,
    },
    capabilities: {
      live_updates: true,
      service_worker: false,
      release_notices: false,
      prompt_completion: settings.read('tasks').ENABLE_AUTOCOMPLETE_GENERATION === true,
      folders: true,
      wrongbook: true,
      moments: true,
      personal_api_tokens: true,
      admin_exports: true,
      admin_chat_review: true,
    },
    defaults: {
      models: idsOf(models.DEFAULT_MODELS),
      pinned_models: idsOf(models.DEFAULT_PINNED_MODELS),
      starter_prompts: settings.read('suggestions'),
    },
    speech: { output: { voice: '', split_rule: 'punctuation' } },
    uploads: {
      max_size_mb: 100,
      max_items: 10,
      media: { available: false, content_types: [] },
      image_resize: { width: 2048, height: 2048 },
    },
    limits: { folder_items: 100 },
    interface: {
      pending_title: policy.PENDING_USER_OVERLAY_TITLE,
      pending_message: policy.PENDING_USER_OVERLAY_CONTENT,
    },
  };
}

const idsOf = (list: string) => list.split(',').filter(Boolean);
