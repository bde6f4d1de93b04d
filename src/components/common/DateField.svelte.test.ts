import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-svelte';
import { pickNativeDate } from '#app/native/bridge.ts';
import { isNativeShell } from '#app/native/platform.ts';
import DateField from '#components/common/DateField.svelte';

vi.mock('#app/native/bridge.ts', { spy: true });
vi.mock('#app/native/platform.ts', { spy: true });

test('a phone picks the moment, in local time, and the field keeps its own when nothing is picked', async () => {
  vi.mocked(isNativeShell).mockReturnValue(true);
  vi.mocked(pickNativeDate)
    .mockResolvedValueOnce('2026-03-01T08:30:00.000+0800')
    .mockResolvedValueOnce(null)
    .mockRejectedValueOnce('no picker');
  const { container } = await render(DateField, {
    id: 'start',
    value: '2026-02-28T10:00',
    withTime: true,
  });
  const field = container.querySelector('input')!;
  expect(field.readOnly).toBe(true);
  for (let press = 0; press < 3; press++) {
    await userEvent.click(field);
    await expect.poll(() => field.value).toBe('2026-03-01T08:30');
  }
  expect(vi.mocked(pickNativeDate).mock.calls.map(([{ value }]) => value)).toEqual([
    '2026-02-28T10:00',
    '2026-03-01T08:30',
    '2026-03-01T08:30',
  ]);
});
