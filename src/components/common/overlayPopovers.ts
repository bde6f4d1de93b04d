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

/** What remains when the focused element goes away with its menu: the menu's trigger. */
export function lastingFocus(focused: Element | null): HTMLElement | null {
  const menu = focused?.closest('[role="menu"], [role="listbox"]');
  const trigger = document.getElementById(menu?.getAttribute('aria-labelledby') ?? '');
  const lasting = trigger ?? focused;
  return lasting instanceof HTMLElement && lasting !== document.body ? lasting : null;
}
