import { on } from 'svelte/events';
import { isInteractiveUnderModals } from '#app/overlayStack.ts';

/** Fields are left out: on a phone, the focus would raise the keyboard. */
const STOPS = 'a[href], button, summary, [tabindex="0"]';
/** What lies over the page gives the focus back when it closes. */
const OVERLAYS = '.modal, [data-popover]';

const homes = new Set<FocusHome>();
let changes: MutationObserver | undefined;

/** An element that is to have the focus once more. When it goes, what stands nearest takes its place. */
export class FocusHome {
  readonly element: HTMLElement;
  /** Where the element stood, or the part of the page that went with it. */
  #gap: { parent: Element; next: Node | null } | undefined;

  constructor(element: HTMLElement) {
    this.element = element;
    homes.add(this);
    changes ??= new MutationObserver(followChanges);
    changes.observe(document, { childList: true, subtree: true });
  }

  release() {
    homes.delete(this);
  }

  /** Since the last look. */
  hasGone() {
    return !(this.#gap?.parent ?? this.element).isConnected;
  }

  follow({ removedNodes, target, nextSibling }: MutationRecord) {
    const last = this.#gap?.parent ?? this.element;
    if (last.isConnected || !(target instanceof Element)) return;
    for (const removed of removedNodes)
      if (removed.contains(last)) this.#gap = { parent: target, next: nextSibling };
  }

  find(): HTMLElement | undefined {
    return this.element.isConnected ? this.element : this.#nearest();
  }

  /** The first stop behind the gap, else the last one before it, in the smallest part that has any. */
  #nearest() {
    let { parent: part, next } = this.#gap ?? {};
    while (part?.isConnected) {
      const stops = [...part.querySelectorAll<HTMLElement>(STOPS)].filter(
        (stop) => !stop.matches(':disabled, [tabindex="-1"]') && stop.checkVisibility(),
      );
      const isBehind = (stop: HTMLElement) =>
        next?.isConnected &&
        (next.contains(stop) ||
          next.compareDocumentPosition(stop) & Node.DOCUMENT_POSITION_FOLLOWING);
      if (stops.length) return stops.find(isBehind) ?? stops.at(-1);
      if (part.matches(`main, ${OVERLAYS}`)) return;
      next = part.nextSibling;
      part = part.parentElement ?? undefined;
    }
  }
}

let focused: FocusHome | undefined;

function followChanges(records: MutationRecord[]) {
  for (const home of homes) if (home.hasGone()) for (const record of records) home.follow(record);
  const lost = focused;
  if (!lost || document.activeElement !== document.body) return;
  const wasTaken = ({ removedNodes }: MutationRecord) =>
    [...removedNodes].some((removed) => removed.contains(lost.element));
  if (!records.some(wasTaken)) return;
  // Whoever took it away may know a better place.
  requestAnimationFrame(() => {
    if (lost !== focused || document.activeElement !== document.body) return;
    const overlay = lost.element.closest(OVERLAYS);
    const home = overlay && !overlay.isConnected ? undefined : lost.find();
    if (home && isInteractiveUnderModals(home)) home.focus({ preventScroll: true });
  });
}

/**
 * The focus always has a home: when the focused element goes away, what stands nearest has it, instead of
 * the top of the page. Who takes an element away and knows a better place focuses that one.
 */
export function keepFocusAtHome(): () => void {
  function remember() {
    const { activeElement } = document;
    if (activeElement === focused?.element) return;
    focused?.release();
    focused =
      activeElement instanceof HTMLElement && activeElement !== document.body
        ? new FocusHome(activeElement)
        : undefined;
  }
  const stops = [
    on(document, 'focusin', remember),
    // A press beside everything leaves the focus nowhere on purpose.
    on(document, 'click', remember, { capture: true }),
  ];
  return () => stops.forEach((stop) => stop());
}
