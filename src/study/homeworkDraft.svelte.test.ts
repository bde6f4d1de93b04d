/*
 * Checks what `HomeworkDraft.grade` clears after an answer and what it refuses beforehand. `fetch`
 * is replaced in both tests, so the first can hold a grading open and the second can prove that no
 * request was made.
 */
import { expect, test, vi } from 'vitest';
import type { CatalogModel } from '#api/assistants.ts';
import { models } from '#app/stores.ts';
import { HomeworkDraft } from '#study/homeworkDraft.svelte.ts';

test('what comes while a grading runs waits for the next one', async () => {
  let answer = () => {};
  const answered = new Promise<void>((resolve) => (answer = resolve));
  // Every response hangs on `answered`; once that is resolved, the second grading gets its answer
  // without waiting.
  vi.stubGlobal('fetch', () => answered.then(() => Response.json({ id: 'graded' })));

  const draft = new HomeworkDraft();
  draft.text = '3 + 4 = 7';
  draft.files.list = [{ id: 'first', name: 'a.txt' }];
  const grading = draft.grade({ title: 'Sums', model_id: 'm' });
  draft.text = '5 × 6 = 30';
  draft.files.list = [...draft.files.list, { id: 'second', name: 'b.txt' }];
  answer();
  await grading;
  // The text differs from what was sent, so it stays; of the files, only the sent id `first` is
  // dropped.
  expect(draft.text).toBe('5 × 6 = 30');
  expect(draft.files.list.map(({ id }) => id)).toEqual(['second']);

  await draft.grade({ title: 'Sums', model_id: 'm' });
  expect(draft.isEmpty).toBe(true);
});

test('a model that was chosen after the pictures grades none that it cannot see', async () => {
  const service = vi.fn();
  vi.stubGlobal('fetch', service);
  const info = { meta: { capabilities: { vision: false } } };
  models.set([{ id: 'blind', name: 'Blind', info } as CatalogModel]);
  const draft = new HomeworkDraft();
  draft.files.list = [{ id: 'first', name: 'a.jpg' }];
  await expect(draft.grade({ title: 'Sums', model_id: 'blind' })).rejects.toMatch(/image inputs/);
  expect(service).not.toHaveBeenCalled();
  // The refusal comes before anything is cleared, so the picture is still there for another model.
  expect(draft.isEmpty).toBe(false);
});
