/*
 * Runs the tab search over the settings tabs of an admin, each merged with its dialog entry into
 * one record, and compares the ids found, joined in tab order.
 */
import { expect, test } from 'vitest';
import { findTabs } from '#components/common/findTabs.ts';
import { DIALOG_TABS } from '#settings/dialogTabs.ts';
import { SETTINGS_TABS, settingsTabsFor } from '#settings/tabs.ts';

const tabs = settingsTabsFor({ role: 'admin' }).map((id) => ({
  id,
  ...SETTINGS_TABS[id],
  ...DIALOG_TABS[id],
}));

// The query is trimmed and lowercased first, so `VOICE ` is compared as `voice`.
test.each([
  ['  ', 'general interface audio data_controls account about'],
  ['VOICE ', 'interface audio'],
  ['convos', 'data_controls'],
  ['tarnis', 'general about'],
  ['jwt', 'account'],
  ['nothing of the kind', ''],
])('"%s" finds %s', (text, found) => {
  expect(
    findTabs(tabs, text)
      .map(({ id }) => id)
      .join(' '),
  ).toBe(found);
});

test('a title is found in the language that it is read in', () => {
  expect(findTabs(tabs, '账号', ({ id }) => (id === 'account' ? '账号' : ''))).toHaveLength(1);
});
