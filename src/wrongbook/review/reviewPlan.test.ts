/*
 * Loads a wrongbook's detail from spied service calls, rates mistakes through its plan, and
 * compares the status shown, the rows on screen and the queue still to be reviewed. The answers
 * are fixed up front, so the steps depend on their order: load, rate, rate twice at once, put in
 * order, load again.
 */
import { expect, test, vi } from 'vitest';
import { getWrongbookReviewQueue, reviewWrongbookItem } from '#api/learning/wrongbookReview.ts';
import { getWrongbook, listWrongbookFiles, listWrongbookItems } from '#api/wrongbook.ts';
import { fakeStorage } from '#api/fakeService.ts';
import { getReviewState } from '#wrongbook/record/review.ts';
import { WrongbookDetail } from '#wrongbook/wrongbookDetail.svelte.ts';

// Spies keep the real functions until a test gives one an answer; vitest lifts these calls above
// the imports.
vi.mock('#api/wrongbook.ts', { spy: true });
vi.mock('#api/learning/wrongbookReview.ts', { spy: true });

test('a mistake that leaves the queue with its review is shown as it stands now', async () => {
  fakeStorage('sessionStorage');
  const state = (status: 'learning' | 'mastered') => ({ item_id: 'm', status, due_at: 1 });
  const item = { id: 'm', data: {}, meta: { review_state: state('learning') } };
  vi.mocked(getWrongbook).mockResolvedValue({ id: 'w', name: 'w' });
  vi.mocked(listWrongbookFiles).mockResolvedValue([]);
  const next = { item: { id: 'next', data: {} }, state: { ...state('learning'), item_id: 'next' } };
  vi.mocked(listWrongbookItems).mockResolvedValue({ items: [item, next.item], total: 2 });
  // The first read has both mistakes, later ones lack m, as if its review had moved it out.
  vi.mocked(getWrongbookReviewQueue)
    .mockResolvedValueOnce({ items: [{ item, state: state('learning') }, next], due_count: 2 })
    .mockResolvedValue({ items: [next], due_count: 1 });
  vi.mocked(reviewWrongbookItem).mockResolvedValue(state('mastered'));
  const detail = new WrongbookDetail('w');
  const status = () => getReviewState(detail.items[0], detail.plan.states).status;
  await detail.load();
  expect(status()).toBe('learning');
  await detail.plan.rate('m', 'mastered');
  expect(status()).toBe('mastered');
  // It keeps its place, so that a second press rates no other.
  expect(detail.reviewRows.map(({ item }) => item.id)).toEqual(['m', 'next']);
  expect(detail.reviewQueue.map(({ item }) => item.id)).toEqual(['next']);
  // Nor does what it was told move away under that press, which needn't wait for the first.
  const quick = ['next', 'm'].map((id) => detail.plan.rate(id, 'mastered'));
  // Checked before either promise is awaited, so the message has to be there at once.
  expect(detail.actions.message).toBeTruthy();
  expect(await Promise.all(quick)).toEqual([true, true]);
  detail.plan.putInOrder();
  expect(detail.reviewRows).toEqual(detail.reviewQueue);

  // Another device has put it back since: what is read later counts.
  await detail.load();
  // The listed item still says learning in its own meta, and a reload empties plan.told when no
  // review came in between.
  expect(status()).toBe('learning');
});
