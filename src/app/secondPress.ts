import { on } from 'svelte/events';

/** Milliseconds and pixels between the two presses of somebody who means one. */
const [SOON, NEAR] = [400, 24];
const LAYERS = '.modal, [data-popover], .tn-route-page';

/**
 * Many people press everything twice. What the first press has opened, closed or changed the page to doesn't hear
 * the second: a dialog would close again, and a button that lay below would be pressed.
 */
export function dropSecondPresses(): () => void {
  let first = { x: 0, y: 0, time: -SOON, layer: null as Element | null };
  let dropping = false;

  function hear(event: MouseEvent) {
    const { type, clientX: x, clientY: y, timeStamp: time, detail, target } = event;
    // Pressed by a key or a script.
    if (type === 'click' && detail === 0) return;
    const layer = target instanceof Element ? target.closest(LAYERS) : null;
    const isNear = time - first.time < SOON && Math.hypot(x - first.x, y - first.y) < NEAR;
    const isSecond = isNear && layer !== first.layer;
    dropping = isSecond || (dropping && type !== 'pointerdown');
    if (dropping) {
      event.preventDefault();
      event.stopImmediatePropagation();
    } else if (type === 'click') first = { x, y, time, layer };
  }

  const types = ['pointerdown', 'mousedown', 'click', 'dblclick'] as const;
  const stops = types.map((type) => on(window, type, hear, { capture: true }));
  return () => stops.forEach((stop) => stop());
}
