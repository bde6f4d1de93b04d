/*
 * Follows drafts from the session storage of a tab to the local storage of the device and back.
 * Each tab is a fake storage of its own, put in as `sessionStorage` when its turn comes, while the
 * local storage stays the same throughout a test.
 */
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
  // Two drafts for three tabs: the last finds none. Sorted, since it doesn't matter which tab gets
  // which.
  expect([open('anna'), open('anna'), open('anna')].toSorted()).toEqual(['One', 'Two', undefined]);

  // The same tab, another person.
  sessionStorage['tn.draft'] = 'Three';
  takeTab('ben');
  expect(sessionStorage['tn.draft']).toBeUndefined();
  takeTab('anna');
  expect(sessionStorage['tn.draft']).toBe('Three');

  // Puts 'Three' aside again, so that `clear` has something to remove.
  gatherDrafts()();
  storeOf('anna').clear();
  expect({ ...device }).toEqual({ 'tn.theme': 'dark' });
});

test('tabs whose session ends get their own words back, and what a closed one leaves is found', () => {
  fakeStorage('localStorage');
  const tabs = [{ 'tn.draft': 'One' }, {}, { 'tn.draft-form-notice': 'Three' }].map((drafts) => {
    const tab = fakeStorage('sessionStorage');
    takeTab('anna');
    return Object.assign(tab, drafts);
  });
  for (const tab of tabs) {
    vi.stubGlobal('sessionStorage', tab);
    const putAside = gatherDrafts();
    // The drafts were read before this, and the tab's mark is written after it, or it would be
    // wiped as well.
    sessionStorage.clear();
    putAside();
  }
  const comeBack = (tab: Record<string, string>) => {
    vi.stubGlobal('sessionStorage', tab);
    takeTab('anna');
    return Object.keys(tab).filter((key) => key.startsWith('tn.draft'));
  };
  // The second one has nothing of its own, and is the first to come back.
  expect(comeBack(tabs[1])).toEqual([]);
  expect(comeBack(tabs[0])).toEqual(['tn.draft']);
  // Its first return used up its mark, so now it takes what is left, the draft of the third tab.
  expect(comeBack(tabs[1])).toEqual(['tn.draft-form-notice']);
});
