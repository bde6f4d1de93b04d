import { expect, test } from 'vitest';
import { literalKeys } from './texts.ts';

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
  [`$i18n.t('Role - ' + role); split('x'); list.at(0)`, []],
])('finds the keys in %s', (source, keys) => {
  expect(literalKeys(source).map((found) => found.key)).toEqual(keys);
});
