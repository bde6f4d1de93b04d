/*
 * Lets a model's answer arrive after the form on screen has moved to another draft, and checks
 * which draft receives it.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-svelte';
import { parseWrongbookManualText } from '#api/wrongbook.ts';
import { models } from '#app/stores.ts';
import { MistakeDraft } from '#wrongbook/mistakes/mistakeDraft.svelte.ts';
import PasteMistake from '#wrongbook/mistakes/PasteMistake.svelte';
import { WrongbookDetail } from '#wrongbook/wrongbookDetail.svelte.ts';

vi.mock('#api/wrongbook.ts', { spy: true });

test('what a model has read comes into the form that asked, and leaves what was written meanwhile', async () => {
  // The test settles this promise itself, so typing and switching surely happen before the answer.
  const answer = Promise.withResolvers<Awaited<ReturnType<typeof parseWrongbookManualText>>>();
  vi.mocked(parseWrongbookManualText).mockReturnValue(answer.promise);
  models.set([{ id: 'm', name: 'M' }]);
  const detail = new WrongbookDetail('w1');
  const [asking, other] = [new MistakeDraft('w1'), new MistakeDraft('w2')];
  asking.pasted = '1 + 1 = 3';
  const { rerender } = await render(PasteMistake, { detail, draft: asking });
  await page.getByRole('button', { name: 'AI Fill Form' }).click();
  // Written while the request is open, so it must win over the tag 'sums' that arrives later.
  asking.form.tags = 'mine';
  await rerender({ draft: other });
  answer.resolve({ item: { question: '1 + 1', correct_answer: '2', tags: ['sums'] } });

  // Polled, because the form is filled some time after the promise resolves.
  await expect.poll(() => asking.form.question).toBe('1 + 1');
  expect(asking.form).toMatchObject({ answer: '2', tags: 'mine' });
  // `isChanged` compares the whole form and the pasted text, so a stray value in any field would
  // show.
  expect(other.isChanged).toBe(false);
});
