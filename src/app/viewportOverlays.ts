import { on } from 'svelte/events';
import { hasOpenModal, layerOf, topmostModal, topmostOf } from '#app/overlayStack.ts';
import { oncePerFrame } from '#app/viewportFrames.ts';

/** What lies over the page besides the dialogs of the kit, which carry the class "modal". */
const OVERLAYS = [
  '[role="dialog"][aria-modal="true"]',
  '[role="menu"]',
  '[data-wx-overlay="true"]',
  '[data-popover]',
  '[data-popover-content]',
  '[data-dropdown-menu-content]',
  '.tn-user-settings-modal',
  '.tn-native-sheet-mask',
  '.wx-sheet-mask',
  '.tn-mobile-me-sheet-mask',
  '.wx-mobile-me-sheet-mask',
  '.tn-mobile-me-preview',
  '.wx-mobile-me-preview',
].join();

export const topmostOverlay = () => topmostOf(OVERLAYS);

/** Whatever lies on top of the page: what a back button closes first. */
export function topmostLayer(): Element | null {
  const [modal, overlay] = [topmostModal(), topmostOverlay()];
  if (!modal || !overlay) return modal ?? overlay;
  return layerOf(overlay) > layerOf(modal) ? overlay : modal;
}

/** Closes what lies on top, as the key does. False when nobody has taken it. */
export function pressEscape(): boolean {
  const escape = { key: 'Escape', code: 'Escape', bubbles: true, cancelable: true };
  return !document.dispatchEvent(new KeyboardEvent('keydown', escape));
}

const CHANGES_THAT_COUNT = ['class', 'style', 'aria-hidden', 'data-state', 'data-open'];

/** Words that arrive change the page many times a second, and nothing lies over it among them. */
const isOfText = ({ target }: MutationRecord) =>
  (target instanceof Element ? target : target.parentElement)?.closest('.tn-markdown') != null;

/** Tells the page's styles that something lies over it: after 100 ms, but at once when it is gone. */
export function watchOverlays(): () => void {
  const { classList } = document.documentElement;
  let arriving: ReturnType<typeof setTimeout> | undefined;

  const isOpen = () => hasOpenModal() || topmostOverlay() !== null;

  function mark(open: boolean) {
    clearTimeout(arriving);
    arriving = undefined;
    classList.toggle('tn-overlay-open', open);
    classList.toggle('wx-overlay-open', open);
  }
  function sync() {
    if (!isOpen()) mark(false);
    else if (!classList.contains('tn-overlay-open'))
      arriving ??= setTimeout(() => mark(isOpen()), 100);
  }

  const schedule = oncePerFrame(sync);
  const observer = new MutationObserver((changes) => {
    if (!changes.every(isOfText)) schedule();
  });
  observer.observe(document.body, {
    childList: true,
    subtree: true,
    attributeFilter: CHANGES_THAT_COUNT,
  });
  const stops = [on(document, 'focusin', schedule), on(document, 'focusout', schedule)];
  sync();
  return () => {
    observer.disconnect();
    for (const stop of stops) stop();
    schedule.cancel();
    mark(false);
  };
}
