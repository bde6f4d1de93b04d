/*
 * Tables of cases for what is checked before a file goes up: the file against the limits, the
 * person and the chosen models, and the filters those models have in common. A refusal is a text
 * key with its values; the tests match a part of the key alone, and `undefined` stands for no
 * refusal.
 */
import { expect, test } from 'vitest';
import type { CatalogModel } from '#api/assistants.ts';
import type { SessionUser } from '#api/session.ts';
import { sharedFilters } from '#composer/filterToggles.ts';
import { checkAttaching, checkUpload } from '#composer/uploadRules.ts';

const MEGABYTE = 1024 * 1024;
/**
 * Only the fields that the checks read, so a case can claim 999 megabytes without holding them.
 */
const file = (name: string, size = 1, type = '') => ({ name, size, type }) as File;
/**
 * Without a list of types, processing is off and sound or film is refused; with one it is on, for
 * those types.
 */
const media = (supported_content_types?: string[]) => ({
  media_processing: { enabled: Boolean(supported_content_types), supported_content_types },
  image_compression: {},
});

// The limit itself still passes: 10 MB are 10485760 bytes, and 10485761 are refused.
test.each([
  ['as large as allowed', file('a.pdf', 10 * MEGABYTE), { ...media(), max_size: 10 }, undefined],
  ['a byte too large', file('a.pdf', 10 * MEGABYTE + 1), { ...media(), max_size: 10 }, /exceed/],
  ['without a limit', file('a.pdf', 999 * MEGABYTE), undefined, undefined],
  ['empty', file('a.txt', 0), undefined, /empty/],
  ['sound, by its name alone', file('talk.MP3'), media(), /audio or video/],
  ['sound that is wanted', file('talk.mp3'), media(['audio/*']), undefined],
  ['film with codecs', file('a', 1, 'video/MP4; codecs=avc1'), media(['Video/mp4']), undefined],
  ['film among sounds', file('a.mov'), media(['audio/*', 'text/plain']), /audio or video/],
])('a file that is %s', (_what, given, limits, refusal) => {
  const text = checkUpload(given, limits)?.[0];
  if (refusal) expect(text).toMatch(refusal);
  else expect(text).toBeUndefined();
});

/**
 * Model a says nothing about uploads, which counts as able; b says no. Only "steps" belongs to
 * both.
 */
const models = [
  { id: 'a', filters: [{ id: 'web' }, { id: 'steps' }] },
  { id: 'b', filters: [{ id: 'steps' }], info: { meta: { capabilities: { file_upload: false } } } },
] as unknown as CatalogModel[];
const person = (role: string, attachments?: boolean) =>
  ({ role, access: { conversation: { attachments } } }) as unknown as SessionUser;

// The role of an administrator outweighs a right set to false, while for others a missing right
// refuses like a false one. A model that the catalogue lacks doesn't count against attaching.
test.each([
  ['an administrator', person('admin', false), ['a'], undefined],
  ['a person with the right', person('user', true), ['a', 'unknown'], undefined],
  ['a person without any word on it', person('user'), ['a'], /permission/],
  ['a model among them that takes none', person('user', true), ['a', 'b'], /do not support/],
])('files of %s', (_who, who, modelIds, refusal) => {
  const text = checkAttaching(who, modelIds, models)?.[0];
  if (refusal) expect(text).toMatch(refusal);
  else expect(text).toBeUndefined();
});

// Here an unknown model does count: it has no filters, so nothing is shared with it.
test.each([
  [['a'], ['web', 'steps']],
  [['a', 'b'], ['steps']],
  [['a', 'unknown'], []],
  [[], []],
])('the models %j share the filters %j', (modelIds, filterIds) => {
  expect(sharedFilters(modelIds, models).map(({ id }) => id)).toEqual(filterIds);
});
