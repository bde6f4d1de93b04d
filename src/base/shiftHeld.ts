import { readable } from 'svelte/store';
import { on } from 'svelte/events';

/** Whether Shift is down. A window that loses the focus isn't told when it is let go. */
export const shiftHeld = readable(false, (set) => {
  const ends = [
    on(window, 'keydown', ({ key }) => key === 'Shift' && set(true)),
    on(window, 'keyup', ({ key }) => key === 'Shift' && set(false)),
    on(window, 'blur', () => set(false)),
  ];
  return () => ends.forEach((end) => end());
});
