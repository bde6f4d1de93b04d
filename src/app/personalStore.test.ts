import { expect, test, vi } from 'vitest';
import { fakeStorage } from '#api/fakeService.ts';
import { gatherDrafts, storeOf, takeTab } from '#app/personalStore.ts';

test('drafts come back to their person alone, each to a tab that has room for it', () => {
  const device = fakeStorage('localStorage', { 'tn.theme': 'dark' });
  // Anna is writing in two tabs when her session ends.
  const tabs = ['One', 'Two'].map((draft) => {
    const tab = fakeStorage('sessionStorage');
    takeTab('anna');
    return Object.assign(tab, { 'tn.draft': draft });
  });
  for (const tab of tabs) {
    vi.stubGlobal('sessionStorage', tab);
    gatherDrafts()();
  }
  const open = (person: string) => {
    const tab = fakeStorage('sessionStorage');
    takeTab(person);
    return tab['tn.draft'];
  };
  expect(open('ben')).toBeUndefined();
  expect([open('anna'), open('anna'), open('anna')].toSorted()).toEqual(['One', 'Two', undefined]);

  // The same tab, another person.
  sessionStorage['tn.draft'] = 'Three';
  takeTab('ben');
  expect(sessionStorage['tn.draft']).toBeUndefined();
  takeTab('anna');
  expect(sessionStorage['tn.draft']).toBe('Three');

  gatherDrafts()();
  storeOf('anna').clear();
  expect({ ...device }).toEqual({ 'tn.theme': 'dark' });
});
