/**
 * Menus, selects, hover cards and other panels that open beside their trigger, when the trigger
 * may stand inside a dialog. Such a panel
 * - is put into `popoverHome(trigger)`, so that it lies above the dialog and may take the focus,
 * - carries `{...POPOVER}`, so that Escape closes it before the dialog,
 * - leaves the page's scrolling alone (`preventScroll={false}`): dialogs hold that lock.
 */
export const POPOVER = { 'data-popover': '' };

const OPEN_POPOVER = '[data-popover]:not([data-state="closed"], [inert])';

/** Where the panel of a trigger belongs: into the overlay that holds the trigger, else into the body. */
export function popoverHome(trigger: Element | null | undefined): HTMLElement {
  return trigger?.closest<HTMLElement>('.modal') ?? document.body;
}

export function holdsOpenPopover(overlay: Element): boolean {
  return overlay.querySelector(OPEN_POPOVER) !== null;
}

/** What remains when the focused element goes away with its menu: the trigger of the first menu. */
export function lastingFocus(focused: Element | null): HTMLElement | null {
  const panel = focused?.closest('[data-popover], [role="listbox"]');
  const trigger = document.getElementById(panel?.getAttribute('aria-labelledby') ?? '');
  if (trigger) return lastingFocus(trigger);
  return focused instanceof HTMLElement && focused !== document.body ? focused : null;
}

/**
 * Gives the trigger of a closing panel the focus again, unless something else has taken it by now: a
 * field, a dialog, or whatever was pressed beside the panel.
 */
export function returnToTrigger(trigger: HTMLElement | null, panel: Element | null) {
  const { activeElement, body } = document;
  const isFree = !activeElement || activeElement === body || panel?.contains(activeElement);
  if (isFree) trigger?.focus({ preventScroll: true });
}
