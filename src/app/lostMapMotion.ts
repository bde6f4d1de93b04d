/*
 * Hands measurements to the stylesheet as custom properties: the length of each inked route once,
 * then the pointer's place on each frame in which it moved. With reduced motion it sets nothing.
 */
import { on } from 'svelte/events';
import { prefersReducedMotion } from '#app/motion.ts';

/** Lets the inked route draw itself and, where there is a fine pointer, the layers follow it a little. */
export function lostMapMotion(root: HTMLElement) {
  if (prefersReducedMotion()) return;
  for (const route of root.querySelectorAll<SVGPathElement>('.tn-lost-map__route-ink'))
    route.style.setProperty('--lm-len', String(Math.ceil(route.getTotalLength())));
  root.dataset.motion = 'on';
  if (!window.matchMedia('(pointer: fine)').matches) return;

  let frame = 0;
  let pointer: PointerEvent;
  function follow() {
    frame = 0;
    // From -1 at one edge to 1 at the other: 300 of 1200 gives -0.500. The lower bound of 1 avoids
    // a division by zero.
    const place = (position: number, size: number) =>
      ((position / Math.max(size, 1)) * 2 - 1).toFixed(3);
    root.style.setProperty('--lm-px', place(pointer.clientX, window.innerWidth));
    root.style.setProperty('--lm-py', place(pointer.clientY, window.innerHeight));
  }
  const stopListening = on(
    window,
    'pointermove',
    (event) => {
      pointer = event;
      // Many moves share one frame, and `follow` reads the latest.
      frame ||= requestAnimationFrame(follow);
    },
    { passive: true },
  );
  return () => {
    stopListening();
    cancelAnimationFrame(frame);
  };
}
