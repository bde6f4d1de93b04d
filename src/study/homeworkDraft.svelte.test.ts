import { expect, test, vi } from 'vitest';
import { HomeworkDraft } from '#study/homeworkDraft.svelte.ts';

test('what comes while a grading runs waits for the next one', async () => {
  let answer = () => {};
  const answered = new Promise<void>((resolve) => (answer = resolve));
  vi.stubGlobal('fetch', () => answered.then(() => Response.json({ id: 'graded' })));

  const draft = new HomeworkDraft();
  draft.text = '3 + 4 = 7';
  draft.files.list = [{ id: 'first', name: 'a.txt' }];
  const grading = draft.grade({ title: 'Sums', model_id: 'm' });
  draft.text = '5 × 6 = 30';
  draft.files.list = [...draft.files.list, { id: 'second', name: 'b.txt' }];
  answer();
  await grading;
  expect(draft.text).toBe('5 × 6 = 30');
  expect(draft.files.list.map(({ id }) => id)).toEqual(['second']);

  await draft.grade({ title: 'Sums', model_id: 'm' });
  expect(draft.isEmpty).toBe(true);
});
