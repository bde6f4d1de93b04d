const HIDDEN = '[aria-hidden="true"]';

function isShown(element: Element) {
  const { display, visibility } = getComputedStyle(element);
  const { width, height } = element.getBoundingClientRect();
  return display !== 'none' && visibility !== 'hidden' && width > 0 && height > 0;
}

export const layerOf = (element: Element) =>
  Number.parseInt(getComputedStyle(element).zIndex, 10) || 0;

/** Of the shown elements the one on top: the highest layer, the later one in the document on a tie. */
export function topmostOf(selector: string, page = globalThis.document): Element | null {
  if (!page) return null;
  return [...page.querySelectorAll(selector)]
    .filter((element) => !element.matches(HIDDEN) && isShown(element))
    .reduce<Element | null>(
      (top, element) => (top && layerOf(top) > layerOf(element) ? top : element),
      null,
    );
}

export function topmostModal(page?: Document): Element | null {
  return topmostOf('.modal', page);
}

export function hasOpenModal(page?: Document): boolean {
  return topmostModal(page) !== null;
}

/** Whether an element may take focus while overlays are open. */
export function isInteractiveUnderModals(element: Element, ownModal?: Element | null): boolean {
  if (!element.isConnected || element.closest(`[inert], ${HIDDEN}`)) return false;
  const top = topmostModal(element.ownerDocument);
  return !top || top === ownModal || top.contains(element);
}

/** Calls back once when the overlay has become the topmost one. Returns a function that stops waiting. */
export function whenTopmostModal(modal: Element, callback: () => void): () => void {
  let stopped = false;
  let scheduled = false;
  const observer = new MutationObserver(schedule);

  function stop() {
    stopped = true;
    observer.disconnect();
  }
  function check() {
    scheduled = false;
    if (stopped) return;
    if (!modal.isConnected) return stop();
    if (topmostModal(modal.ownerDocument) !== modal) return;
    stop();
    callback();
  }
  function schedule() {
    if (scheduled) return;
    scheduled = true;
    queueMicrotask(check);
  }

  observer.observe(modal.ownerDocument.body, {
    attributes: true,
    attributeFilter: ['aria-hidden'],
    childList: true,
    subtree: true,
  });
  schedule();
  return stop;
}

interface ScrollLock {
  locks: Set<string>;
  originalOverflow: string;
  originalDocumentElementOverflow: string;
}

/** One lock a page, also for copies of this module that were loaded apart. */
const page = globalThis as { __tarnisBodyScrollLockState?: ScrollLock };

/** Holds the page's scrolling still for an owner, until the returned function is called. */
export function lockBodyScroll(owner: string): () => void {
  if (typeof document === 'undefined') return () => {};
  const { body, documentElement: root } = document;
  const state = (page.__tarnisBodyScrollLockState ??= {
    locks: new Set(),
    originalOverflow: '',
    originalDocumentElementOverflow: '',
  });
  if (state.locks.size === 0) {
    state.originalOverflow = body.style.overflow;
    state.originalDocumentElementOverflow = root.style.overflow;
    const width = root.clientWidth;
    body.style.overflow = root.style.overflow = 'hidden';
    // Where the scrollbar was, the page stays empty instead of moving over.
    body.style.paddingRight = `${root.clientWidth - width}px`;
    root.classList.add('tn-body-scroll-locked');
  }
  state.locks.add(owner);

  return () => {
    if (!state.locks.delete(owner) || state.locks.size > 0) return;
    body.style.overflow = state.originalOverflow;
    body.style.paddingRight = '';
    root.style.overflow = state.originalDocumentElementOverflow;
    root.classList.remove('tn-body-scroll-locked');
  };
}
