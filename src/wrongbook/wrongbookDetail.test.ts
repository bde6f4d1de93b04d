/*
 * Lets the first reads of a wrongbook and of its settings fail, then checks that one renew brings
 * both back.
 */
import { expect, test, vi } from 'vitest';
import { fakeStorage } from '#api/fakeService.ts';
import { getWrongbookReviewQueue } from '#api/learning/wrongbookReview.ts';
import {
  getWrongbook,
  getWrongbookSettings,
  listWrongbookFiles,
  listWrongbookItems,
} from '#api/wrongbook.ts';
import { WrongbookDetail } from '#wrongbook/wrongbookDetail.svelte.ts';

vi.mock('#api/wrongbook.ts', { spy: true });
vi.mock('#api/learning/wrongbookReview.ts', { spy: true });

test('a notebook that was opened without a connection comes once there is one again', async () => {
  fakeStorage('sessionStorage');
  vi.mocked(getWrongbook)
    .mockRejectedValueOnce('Offline')
    .mockResolvedValue({ id: 'w', name: '物理' });
  vi.mocked(getWrongbookSettings)
    .mockRejectedValueOnce('Offline')
    .mockResolvedValue({ auto_collect: true, master_enabled: true });
  // An empty page ends the paging loop at once.
  vi.mocked(listWrongbookItems).mockResolvedValue({ items: [], total: 0 });
  vi.mocked(listWrongbookFiles).mockResolvedValue([]);
  vi.mocked(getWrongbookReviewQueue).mockResolvedValue({ items: [] });
  const detail = new WrongbookDetail('w');
  const state = () => [detail.wrongbook?.name, detail.failure, detail.settingsFailure];
  await Promise.all([detail.load(), detail.readSettings()]);
  // With no wrongbook known, load keeps the failure and doesn't go on to the review plan.
  expect(state()).toEqual([undefined, 'Offline', 'Offline']);
  // Renew waits for the reload but not for the settings: readSettings clears its failure before it
  // asks, so that one is undefined by then in either case.
  await detail.renew();
  expect(state()).toEqual(['物理', undefined, undefined]);
});
