/*
 * Checks how the service's answers are reshaped into the configuration and the user that pages
 * read, and how a missing session differs from a failure. The first two tests pass plain objects
 * to the normalizers. The last one lets the fake service refuse twice, once for the cookie and
 * once for a token.
 */
import { expect, test } from 'vitest';
import { fakeService } from '#api/fakeService.ts';
import {
  getCookieSessionUser,
  getSessionUser,
  normalizeServiceConfig,
  normalizeSessionUser,
} from '#api/session.ts';

test('the configuration keeps its groups and gains the fields that pages read', () => {
  // The 5 is no text and drops out of the models, which leaves "a,b"; the pinned models are
  // missing and become "". Speech is found under `execution` because there is no group of that
  // name at the top.
  const answer = {
    service: { ready: true, label: 'Tarnis', release: '2.3', language: 'en-US' },
    defaults: { models: ['a', 5, 'b'] },
    uploads: { max_size_mb: 20, media: { available: true } },
    execution: { speech: { output: { voice: 'anna' } } },
    interface: { pending_title: 'Wait', login_footer: 'from all' },
    anonymous: { interface: { login_footer: 'for visitors' } },
    capabilities: { wrongbook: false },
  };
  expect(normalizeServiceConfig(answer)).toMatchObject({
    ...answer,
    version: '2.3',
    default_locale: 'en-US',
    default_models: 'a,b',
    default_pinned_models: '',
    file: { max_size: 20, media_processing: { enabled: true }, image_compression: {} },
    audio: { tts: { voice: 'anna' } },
    ui: { pending_user_overlay_title: 'Wait' },
    metadata: { login_footer: 'for visitors' },
  });
  expect(normalizeServiceConfig(answer)).not.toHaveProperty('onboarding');
  expect(normalizeServiceConfig('down')).toEqual({});
});

test('a session answer becomes one flat user', () => {
  const account = { id: 'u1', display_name: 'Lin', presence: { emoji: 'smile' }, avatar: '/a.png' };
  const answer = {
    account,
    access: { capabilities: { folders: true } },
    session_ticket: 't1',
    result: { merged_account: false, email: 'lin@school.cn', phone_masked: '' },
  };
  const user = normalizeSessionUser(answer);
  expect(user).toMatchObject({
    id: 'u1',
    name: 'Lin',
    display_name: 'Lin',
    status_emoji: 'smile',
    profile_image_url: '/a.png',
    token: 't1',
    access: answer.access,
    account_merged: false,
    bound_email: 'lin@school.cn',
  });
  expect(user).not.toHaveProperty('phone');
  // `result` has no `created_account`, so the key must be absent: unknown is not the same as
  // false.
  expect(user).not.toHaveProperty('new_user');
  // Without `access` the answer is not reshaped, and `account` stays nested.
  expect(normalizeSessionUser({ account })).toEqual({ account });
});

test('no session is no failure for a visitor, and a recognisable one for a token', async () => {
  const refusal = () => Response.json({ detail: 'Ended' }, { status: 401 });
  // One response for each of the two calls below.
  fakeService(refusal(), refusal());
  expect(await getCookieSessionUser()).toBeNull();
  await expect(getSessionUser('t1')).rejects.toMatchObject({ message: 'Ended', status: 401 });
});
