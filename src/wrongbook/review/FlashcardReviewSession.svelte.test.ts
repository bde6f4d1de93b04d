/*
 * Plays two review sessions through the rendered component in a browser, with the rating call
 * replaced by prepared results. The first uses only the keyboard and meets a rating that fails,
 * the second uses clicks and meets a card that is gone. Both follow the order of the cards as
 * `FlashcardSession` keeps it, so the steps depend on one another and can't be rearranged.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-svelte';
import { Failure } from '#api/failure.ts';
import { type ReviewQueueEntry, reviewWrongbookItem } from '#api/learning/wrongbookReview.ts';
import FlashcardReviewSession from '#wrongbook/review/FlashcardReviewSession.svelte';

// With `spy`, the module keeps its real exports but records their calls; each test sets the
// results before it renders.
vi.mock('#api/learning/wrongbookReview.ts', { spy: true });

/**
 * The empty `correct_answer` makes `getItemAnswer` fall through to `answer`.
 */
const card = (id: string): ReviewQueueEntry => ({
  item: { id, data: { question: `What is ${id}?`, correct_answer: '', answer: `It is ${id}` } },
  state: { item_id: id, status: 'learning' },
});

test('a review by keyboard alone, in which a forgotten card comes back and a failed rating waits', async () => {
  vi.mocked(reviewWrongbookItem)
    .mockRejectedValueOnce('Offline')
    .mockResolvedValue({ item_id: 'x', status: 'learning', due_at: 1_800_000_000 });
  const onExit = vi.fn();
  const { rerender } = await render(FlashcardReviewSession, {
    wrongbookId: 'w',
    entries: [card('A'), card('B')],
    onExit,
  });
  const question = (id: string) => page.getByText(`What is ${id}?`);
  await expect.element(question('A')).toBeVisible();

  // The answer is still hidden, so a rating key must not reach the service.
  await userEvent.keyboard('1');
  expect(reviewWrongbookItem).not.toHaveBeenCalled();
  await userEvent.keyboard(' ');
  await expect.element(page.getByText('It is A')).toBeVisible();
  await userEvent.keyboard('1');
  await vi.waitFor(() => expect(reviewWrongbookItem).toHaveBeenCalledOnce());
  // Keys are ignored while a rating is under way, so the next one has to wait until the buttons
  // are enabled again.
  await expect.element(page.getByRole('button', { name: 'Again' })).toBeEnabled();
  await expect.element(question('A')).toBeVisible();
  // No space is needed before it: after the failure the card is still turned. This time the rating
  // succeeds and A is queued again behind B.
  await userEvent.keyboard('1');
  await expect.element(question('B')).toBeVisible();

  // "Keep going" has the focus: Enter presses it, and the card is still there.
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByRole('button', { name: 'Keep going' })).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  await expect.element(question('B')).toBeVisible();
  expect(onExit).not.toHaveBeenCalled();
  // The same id with new content: an open session must show the correction without losing its
  // place.
  const corrected = { ...card('B').item, data: { question: 'What is B really?', answer: 'B' } };
  await rerender({ newest: [{ ...card('B'), item: corrected }] });
  await expect.element(page.getByText('What is B really?')).toBeVisible();

  // The space turns the card and 3 rates it "Good".
  await userEvent.keyboard(' 3');
  await expect.element(question('A')).toBeVisible();
  await userEvent.keyboard(' 3');
  await expect.element(page.getByText('Session complete')).toBeVisible();
  // B and the returned A were good, A was forgotten once; the rating that failed isn't counted.
  await expect.element(page.getByText('Good × 2')).toBeVisible();
  await expect.element(page.getByText('Again × 1')).toBeVisible();
  await userEvent.keyboard('{Enter}');
  expect(onExit).toHaveBeenCalledOnce();
});

test('a tap on the question turns its card, and one that is deleted gives way; after what was due one may stop', async () => {
  // The 404 stands for a card deleted meanwhile: the session moves on from A instead of keeping it
  // to be rated again.
  vi.mocked(reviewWrongbookItem)
    .mockRejectedValueOnce(new Failure('Deleted in another window', 404))
    .mockResolvedValue({ item_id: 'x', status: 'learning' });
  const onExit = vi.fn();
  await render(FlashcardReviewSession, {
    wrongbookId: 'w',
    entries: ['A', 'B', 'C'].map(card),
    due: 2,
    onExit,
  });
  // Two of the three cards are due, so the count starts at 2. A gives way, then B rated "Again" is
  // put in at index 2, ahead of C, and the due count grows to 3. Rating B once more ends the due
  // part.
  for (const [id, rating, place] of [
    ['A', 'Good', '1 / 2'],
    ['B', 'Again', '2 / 2'],
    // What was due and not known comes before what isn't due.
    ['B', 'Good', '3 / 3'],
  ]) {
    await expect.element(page.getByText(place)).toBeVisible();
    await page.getByText(`What is ${id}?`).click();
    await page.getByRole('button', { name: rating }).click();
  }
  await expect.element(page.getByText('All that was due is reviewed')).toBeVisible();
  await expect.element(page.getByRole('button', { name: 'Back to wrongbook' })).toHaveFocus();
  await page.getByRole('button', { name: 'Keep going' }).click();
  // The queue is now A, B, B, C, and going on shows its fourth card.
  await expect.element(page.getByText('What is C?')).toBeVisible();
  expect(onExit).not.toHaveBeenCalled();
});
