/*
 * Runs two overlapping loads and answers them in reverse order, to show that the older answer
 * changes nothing. It also covers the partial failure, the hourly resolution for a single day and
 * the period that a new instance reads from storage.
 */
import { expect, test, vi } from 'vitest';
import { UsageFigures } from '#administration/analytics/usageFigures.svelte.ts';
import * as insights from '#api/insights.ts';
import { fakeStorage } from '#api/fakeService.ts';

vi.mock('#api/insights.ts', { spy: true });

test('the figures of the period asked for last stay, however late an earlier answer comes', async () => {
  fakeStorage('localStorage');
  vi.mocked(insights.getInsightsModels).mockResolvedValue({ models: [] });
  vi.mocked(insights.getInsightsUsers).mockRejectedValue('Offline');
  vi.mocked(insights.getInsightsDaily).mockResolvedValue({ data: [] });
  vi.mocked(insights.getInsightsTokens).mockResolvedValue(null);
  const answers: ((messages: number) => void)[] = [];
  vi.mocked(insights.getInsightsSummary).mockImplementation(async () => {
    const total_messages = await new Promise<number>((resolve) => answers.push(resolve));
    return { total_messages, total_chats: 0, total_users: 0 };
  });

  const usage = new UsageFigures();
  void usage.load();
  usage.period = '24h';
  // Both loads ask for the summary before anything is awaited, so the resolvers already stand here
  // in the order of asking.
  const [week, day] = answers;
  day(24);
  await expect.poll(() => usage.loading).toBe(false);
  week(7);
  // One turn of the timer lets the late answer run through before the figures are checked.
  await new Promise((resolve) => setTimeout(resolve));

  expect(usage.summary.total_messages).toBe(24);
  expect(usage.failed).toEqual(['users']);
  expect(insights.getInsightsDaily).toHaveBeenLastCalledWith(
    expect.anything(),
    expect.any(Number),
    expect.any(Number),
    'hourly',
  );
  expect(new UsageFigures().period).toBe('24h');
});
