/*
 * Checks the wrongbook requests against a fake service, and the texts shown for stored defaults.
 * Covered are the filtering of repeated default wrongbooks, the order of calls that creates one,
 * the messages made from different kinds of refusals, and the translation of known names and
 * descriptions.
 */
import { expect, test } from 'vitest';
import { NETWORK_PROBLEM_MESSAGE } from '#api/errorText.ts';
import { fakeService } from '#api/fakeService.ts';
import {
  deleteWrongbook,
  getOrCreateDefaultWrongbook,
  listWrongbooks,
  wrongbookDisplayDescription,
  wrongbookDisplayName,
} from '#api/wrongbook.ts';

test('of the default wrongbooks the first stays, and each that holds mistakes', async () => {
  const archive = '一键加入错题本的对话会归档到这里。';
  fakeService([
    { id: 'first', name: '错题本' },
    { id: 'empty copy', name: 'Wrongbook', description: archive, item_count: 0 },
    { id: 'full copy', name: '错题本', item_count: 3 },
    { id: 'physics', name: '错题本', description: 'Physics' },
  ]);
  // 'empty copy' looks like a default and holds nothing, so it goes. 'full copy' stays for its 3
  // mistakes, and 'physics' because its own description makes it no default.
  const ids = (await listWrongbooks()).map(({ id }) => id);
  expect(ids).toEqual(['first', 'full copy', 'physics']);
});

test('a user without a wrongbook gets one with a folder', async () => {
  // The answers are used in order. {} is no list and counts as no wrongbooks; the new one already
  // names a folder, yet the folder is still ensured, since that name may be out of date.
  const calls = fakeService({}, { id: 'w1', folder_id: 'deleted' }, { id: 'w1', folder_id: 'f1' });
  expect(await getOrCreateDefaultWrongbook()).toEqual({ id: 'w1', folder_id: 'f1' });
  expect(calls.map(({ method, url }) => `${method} ${url}`)).toEqual([
    'GET /corrections/',
    'POST /corrections/',
    'POST /corrections/w1/ensure-folder',
  ]);
});

/**
 * Upper-case tags, a style block and a line break: only the visible words may remain, with single
 * spaces.
 */
const page =
  '<html><style>p { color: red }</style><SCRIPT>steal()</SCRIPT><p>Too many\n <b>files</b></p>';

test.each([
  ['a page', new Response(page, { status: 429 }), 'Too many files'],
  ['a page of a gateway', new Response(page, { status: 413 }), /^The file is too large/],
  ['a record', Response.json({ detail: 'Not yours' }, { status: 403 }), 'Not yours'],
  ['nothing', new Response('', { status: 502 }), NETWORK_PROBLEM_MESSAGE],
])('a refusal as %s', async (_, answer, text) => {
  fakeService(answer);
  await expect(deleteWrongbook('w1')).rejects.toMatchObject({
    message: expect.stringMatching(text),
    status: answer.status,
  });
});

test('stored default texts are shown in the language of the user', () => {
  const t = (key: string) => `<${key}>`;
  expect(wrongbookDisplayName(' 错题本 ', t)).toBe('<Wrongbook>');
  // The flag decides before the name does.
  expect(wrongbookDisplayName('Mine', t, { is_default: true })).toBe('<Wrongbook>');
  expect(wrongbookDisplayName(' Physics ', t)).toBe('Physics');
  expect(wrongbookDisplayDescription('自动收集的错题与复习记录', t)).toMatch(
    /^<Mistakes collected/,
  );
  // A code wins over the stored text.
  expect(wrongbookDisplayDescription('x', t, { description_code: 'archive' })).toMatch(/^<Chats/);
  // Every plain object inherits a property of this name; the lookup must not find it and has to
  // return the text unchanged.
  expect(wrongbookDisplayDescription('constructor', t)).toBe('constructor');
  expect(wrongbookDisplayDescription(null, t)).toBe('');
});
