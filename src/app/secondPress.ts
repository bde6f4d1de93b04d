import { on } from 'svelte/events';
import { nameOf, STOPS } from '#app/focusHome.ts';
import { isTextField } from '#app/keyboardCore.ts';

/** Milliseconds and pixels between the two presses of somebody who means one. */
const [SOON, NEAR] = [400, 24];
const LAYERS = '.modal, [data-popover], .tn-route-page';
const OPEN_MENU = '[aria-haspopup][aria-expanded="true"]';

/**
 * Many people press everything twice. What the first press has opened, closed or changed the page to doesn't hear
 * the second: a dialog would close again, a menu close or open, and a button that lay below would be pressed. Nor does
 * another button that came in place of the first; one of the same name does, as when somebody goes through versions,
 * and so does a field, where the second press selects a word.
 */
export function dropSecondPresses(): () => void {
  const none = null as Element | null;
  let first = { x: 0, y: 0, time: -SOON, layer: none, button: none, name: '', isOpen: false };
  let dropping = false;

  function hear(event: MouseEvent) {
    const { type, clientX: x, clientY: y, timeStamp: time, detail, target } = event;
    // Pressed by a key or a script.
    if (type === 'click' && detail === 0) return;
    const pressed = target instanceof Element ? target : null;
    const [layer, button] = [LAYERS, STOPS].map((parts) => pressed?.closest(parts) ?? null);
    const name = button ? nameOf(button) : '';
    const isOpen = button?.matches(OPEN_MENU) ?? false;
    const isNear = time - first.time < SOON && Math.hypot(x - first.x, y - first.y) < NEAR;
    const hasTurned = isOpen !== first.isOpen && button === first.button;
    const isReplaced =
      detail > 1 &&
      first.button?.isConnected === false &&
      name !== first.name &&
      !isTextField(pressed);
    const isSecond = (isNear && (layer !== first.layer || hasTurned)) || isReplaced;
    dropping = isSecond || (dropping && type !== 'pointerdown');
    if (dropping) {
      event.preventDefault();
      event.stopImmediatePropagation();
    } else if (type === 'click') first = { x, y, time, layer, button, name, isOpen };
  }

  const types = ['pointerdown', 'mousedown', 'click', 'dblclick'] as const;
  const stops = types.map((type) => on(window, type, hear, { capture: true }));
  return () => stops.forEach((stop) => stop());
}
