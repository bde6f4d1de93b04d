/*
 * Mounts a bare component that keeps a draft of shared state, and reads session storage to see
 * when the draft is written, kept and dropped. The state outlives each form, so it can still
 * change after one has gone.
 */
import { flushSync, mount, tick, unmount } from 'svelte';
import { beforeEach, expect, test } from 'vitest';
import { keepDraft } from '#components/common/keepDraft.svelte.ts';

/** What several forms share, such as the list of a school. */
const shared = $state({ school: 'a', words: '' });
const kept = (school: string) => sessionStorage.getItem(`tn.draft-form-list-${school}`);

function openForm() {
  const Form = () => {
    keepDraft(
      () => `list-${shared.school}`,
      () => shared.words,
      (words) => (shared.words = words),
    );
    return {};
  };
  return mount(Form, { target: document.body });
}

/** Leaves a form in which somebody has typed. */
async function leaveForm() {
  const form = openForm();
  shared.words = 'Li';
  flushSync();
  await unmount(form);
  // The watch over a departed form starts in a microtask, which must run before the words change.
  await tick();
  expect(kept('a')).toBe('"Li"');
}

beforeEach(() => {
  sessionStorage.clear();
  Object.assign(shared, { school: 'a', words: '' });
});

test('words that arrive after their form has gone are forgotten', async () => {
  await leaveForm();
  shared.words = '';
  flushSync();
  expect(kept('a')).toBeNull();
});

test('words stay where the page turns to another form, and where the same one opens again', async () => {
  await leaveForm();
  // Both change in one flush, so the watch sees another key and lets go without removing the
  // draft.
  Object.assign(shared, { school: 'b', words: '' });
  flushSync();
  expect(kept('a')).toBe('"Li"');

  shared.school = 'a';
  const form = openForm();
  expect(shared.words).toBe('Li');
  await unmount(form);
});
