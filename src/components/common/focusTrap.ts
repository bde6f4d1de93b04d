import { loadOnce } from '#base/loadOnce.ts';

export interface FocusTrapSettings {
  /** Takes the focus when nothing inside can. */
  fallback: HTMLElement;
  /** Whether a press outside the container goes through. */
  allowsPress: (target: Element) => boolean;
  /** Without it the first element that Tab reaches, unless the focus is inside already. */
  initialFocus?: () => HTMLElement | undefined;
  /** Moves the focus without scrolling the page. */
  preventScroll?: boolean;
}

/** Keeps the focus inside a container until the returned function is called; that moves no focus. */
export type TrapFocus = (container: HTMLElement, settings: FocusTrapSettings) => () => void;

export const loadFocusTrap = loadOnce(async (): Promise<TrapFocus> => {
  const { createFocusTrap } = await import('focus-trap');
  return (container, settings) => {
    let resuming = false;
    const trap = createFocusTrap(container, {
      // When the trap above this one ends, whoever had it gives the focus back.
      initialFocus: () => (resuming ? false : settings.initialFocus?.()),
      onUnpause: () => (resuming = true),
      onPostUnpause: () => (resuming = false),
      fallbackFocus: settings.fallback,
      allowOutsideClick: ({ target }) => target instanceof Element && settings.allowsPress(target),
      preventScroll: settings.preventScroll,
      escapeDeactivates: false,
      returnFocusOnDeactivate: false,
      delayInitialFocus: false,
    });
    trap.activate();
    return () => void trap.deactivate();
  };
});
