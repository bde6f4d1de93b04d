/*
 * Checks two things: which keys are read out of a piece of source, and which of the three catalogs
 * a text lands in. The first table works on strings written here, the second on the project's real
 * texts and pages, so a changed import there can fail it.
 */
import { expect, test } from 'vitest';
import { catalogOf } from './texts.ts';
import { literalKeys } from './textsInCode.ts';

// A bracketed literal is no key: 'other' in `names[kind ?? 'other']` is dropped, 'Unknown' after
// it counts.
test.each([
  [`$i18n.t('Save')`, ['Save']],
  [`<p title="It's {$i18n.t("Don't stop", { name })}">`, ["Don't stop"]],
  [`t('Don\\'t stop')`, ["Don't stop"]],
  [
    `get(i18n).t(\n  'Copied {{count}} files',\n  { count: files.length, kind: 'x' },\n)`,
    ['Copied {{count}} files'],
  ],
  [
    `$i18n.t(mode === 'signin' ? 'Sign in' : busy ? "Wait" : 'Create')`,
    ['Sign in', 'Wait', 'Create'],
  ],
  [`$i18n.t(names[kind ?? 'other'] ?? 'Unknown')`, ['Unknown']],
  [`$i18n.t(\`Plain\`) + $i18n.t(\`Role - \${role}\`)`, ['Plain']],
  [
    `toErrorMessage(await read('x', 1), 'Lost'); { id: 'one', label: textKey('One') }`,
    ['Lost', 'One'],
  ],
  [`textKeys({ 'x-y': 'One', list: ['Two', "Three"] }); other('x')`, ['One', 'Two', 'Three']],
  [`$i18n.t('Role - ' + role); split('x'); list.at(0)`, []],
])('finds the keys in %s', (source, keys) => {
  expect(literalKeys(source).map((found) => found.key)).toEqual(keys);
});

test.each([
  ['visitors', 'Forgot password?'],
  ['visitors', 'Tarnis Error — Not found heading'],
  ['chats', 'New Chat'],
  ['chats', 'Archived Chats'],
  ['others', 'New Knowledge'],
])('only %s load the text "%s" with their first page', (expected, key) => {
  const readers = ['visitors', 'chats', 'others'] as const;
  // Asking all three readers also catches a text served twice. Chinese is asked for because a
  // catalog omits texts equal to their key.
  expect(readers.filter((reader) => key in catalogOf(reader, 'zh-CN'))).toEqual([expected]);
});
