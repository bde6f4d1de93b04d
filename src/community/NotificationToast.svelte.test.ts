/*
 * Checks which gestures on a toast count as a tap, by sending pointer events with small offsets to
 * its body and counting the calls of both callbacks.
 */
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-svelte';
import NotificationToast from '#community/NotificationToast.svelte';

test('a tap opens the chat, a push and the cross do not', async () => {
  const onClick = vi.fn();
  const closeToast = vi.fn();
  const screen = await render(NotificationToast, { title: '**Half**', onClick, closeToast });
  const body = screen.getByRole('button', { name: 'Half' }).element();

  // Presses at (9, 9), moves by the offset and clicks where the move ended.
  const touch = (dx: number, dy: number) => {
    const at = (x: number, y: number) => ({ bubbles: true, clientX: x, clientY: y });
    body.dispatchEvent(new PointerEvent('pointerdown', at(9, 9)));
    body.dispatchEvent(new PointerEvent('pointermove', at(9 + dx, 9 + dy)));
    body.dispatchEvent(new MouseEvent('click', { ...at(9 + dx, 9 + dy), detail: 1 }));
  };
  // Both moves have 5 as their longer side, so one axis alone cannot tell them apart: this one is
  // about 6.4 long, the later one about 5.8.
  touch(5, 4);
  await screen.getByRole('button', { name: 'Close' }).click();
  expect(onClick).not.toHaveBeenCalled();
  expect(closeToast).toHaveBeenCalledOnce();

  touch(3, 5);
  expect(onClick).toHaveBeenCalledOnce();
  // The first call came from the cross, the second from the tap, which closes the toast too.
  expect(closeToast).toHaveBeenCalledTimes(2);
});
