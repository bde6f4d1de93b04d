/*
 * Checks that clearing the tab's storage drops a draft but keeps the launch mark, so that
 * isFirstLoad answers true once and then false.
 */
import { expect, test } from 'vitest';
import { fakeStorage } from '#api/fakeService.ts';
import { clearTabStorage, isFirstLoad } from '#app/launchMark.ts';
import { sessionStore } from '#base/browserStorage.ts';

test('the next person finds an empty tab, but not the link that opened the app', () => {
  fakeStorage('sessionStorage', { draft: 'Half a sentence' });
  expect(isFirstLoad()).toBe(true);
  clearTabStorage();
  expect(sessionStore.read('draft')).toBeNull();
  expect(isFirstLoad()).toBe(false);
});
