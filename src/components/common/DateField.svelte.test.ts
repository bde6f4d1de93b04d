/*
 * Renders the date field in a browser and presses its input as a person would. One test replaces
 * two bridge functions and queues their answers, the other scripts the shell beneath them and
 * reads which calls arrived. The picked date comes back asynchronously, so the value is polled
 * after each press.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-svelte';
import { pickNativeDate } from '#app/native/bridge.ts';
import { isNativeShell } from '#app/native/platform.ts';
import { scriptShell } from '#app/native/scriptedShell.ts';
import DateField from '#components/common/DateField.svelte';

vi.mock('#app/native/bridge.ts', { spy: true });
vi.mock('#app/native/platform.ts', { spy: true });

test('a phone picks the moment, in local time, and the field keeps its own when nothing is picked', async () => {
  vi.mocked(isNativeShell).mockReturnValue(true);
  // The queue answers three presses in order: a moment, null, a rejection. Just the first may
  // change the value.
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
  // The second and third press hand over the picked moment, so neither null nor the rejection had
  // replaced it.
  expect(vi.mocked(pickNativeDate).mock.calls.map(([{ value }]) => value)).toEqual([
    '2026-02-28T10:00',
    '2026-03-01T08:30',
    '2026-03-01T08:30',
  ]);
});

test('an empty field begins with today, in whole seconds: iPhones end the app over others', async () => {
  const shell = scriptShell({ DatePicker: { present: { value: '2026-03-01T08:30' } } });
  const { container } = await render(DateField, { id: 'due', value: '' });
  const field = container.querySelector('input')!;
  await userEvent.click(field);
  await expect.poll(() => field.value).toBe('2026-03-01');
  // Milliseconds must be zero: 08:30:15.000Z matches, 08:30:15.250Z does not.
  const date = expect.stringMatching(/:\d\d\.000Z$/);
  expect(shell.calls).toEqual([['DatePicker.present', expect.objectContaining({ date })]]);
});
