import { on } from 'svelte/events';
import { isTextField } from '#app/keyboardCore.ts';
import { isInteractiveUnderModals } from '#app/overlayStack.ts';

/** There, the focus of a field would raise the keyboard. */
const isPhone = () => matchMedia('(max-width: 767px) and (hover: none)').matches;
/** Fields are left out. */
export const STOPS = 'a[href], button, summary, [tabindex="0"]';
/** There, Enter begins a new line. */
const WRITTEN_IN = 'textarea, [contenteditable]';
/** What lies over the page gives the focus back when it closes. */
const OVERLAYS = '.modal, [data-popover]';

const stopsIn = (part: Element) =>
  [...part.querySelectorAll<HTMLElement>(STOPS)].filter(
    (stop) => !stop.matches(':disabled, [tabindex="-1"]') && stop.checkVisibility(),
  );

/** What a person knows a button by. */
export const nameOf = (stop: Element) => stop.ariaLabel || stop.textContent.trim();

/** A row of its own accord is no stop: there, no key does anything. */
function asHome(row: HTMLElement) {
  if (row.hasAttribute('tabindex')) return row;
  row.tabIndex = -1;
  row.addEventListener('blur', () => row.removeAttribute('tabindex'), { once: true });
  return row;
}

const homes = new Set<FocusHome>();
let changes: MutationObserver | undefined;

/**
 * An element that is to have the focus once more. When it goes, another takes its place: the one whose
 * id it names in `data-heir`, else its like in what came instead, else what stands nearest. Never a button that does
 * the same to another row: who presses once too often would do it there. Then the row has the focus.
 */
export class FocusHome {
  readonly element: HTMLElement;
  /** What it was called before it was at work, and its drawing, where the name is that of its row. */
  readonly #name: string = '';
  readonly #drawing: string = '';
  /** The fields of a button's form that had something in them. */
  readonly #filled: HTMLInputElement[] = [];
  /** Where the element stood, or the part of the page that went with it. */
  #gap: { parent: Element; next: Node | null } | undefined;
  #cameInstead: Element[] = [];

  constructor(element: HTMLElement) {
    this.element = element;
    if (element instanceof HTMLButtonElement) {
      const fields = [...(element.form?.elements ?? [])] as HTMLInputElement[];
      this.#filled = fields.filter(({ value }) => value);
      this.#name = nameOf(element);
      if (element.ariaLabel) this.#drawing = element.innerHTML;
    }
    homes.add(this);
    changes ??= new MutationObserver(followChanges);
    changes.observe(document, { childList: true, subtree: true, attributeFilter: ['disabled'] });
  }

  release() {
    homes.delete(this);
  }

  /** Since the last look. */
  hasGone() {
    return !(this.#gap?.parent ?? this.element).isConnected;
  }

  follow(records: MutationRecord[]) {
    for (const { removedNodes, target, nextSibling } of records) {
      const last = this.#gap?.parent ?? this.element;
      if (last.isConnected || !(target instanceof Element)) continue;
      for (const removed of removedNodes)
        if (removed.contains(last)) this.#gap = { parent: target, next: nextSibling };
    }
    this.#cameInstead = records
      .filter(({ target }) => target === this.#gap?.parent)
      .flatMap(({ addedNodes }) => [...addedNodes])
      .filter((node) => node instanceof Element);
  }

  /** A form that was sent and is empty again begins anew there, since its button rests. */
  findEmptied() {
    if (this.element.isConnected && this.element.matches(':disabled'))
      return this.#filled.find((field) => !field.value && !field.matches(':disabled'));
  }

  find(): HTMLElement | undefined {
    if (this.element.isConnected) return this.element;
    const heir = document.getElementById(this.element.dataset.heir ?? this.element.id);
    return heir ?? this.#like() ?? this.#nearest();
  }

  /** Rows have the same buttons. */
  readonly #isLike = (stop: Element) =>
    [this.#name, nameOf(this.element)].includes(nameOf(stop)) ||
    (this.#drawing !== '' && stop.innerHTML === this.#drawing);

  #like() {
    const rows = [...(this.#gap?.parent.children ?? [])];
    const others = rows.filter((row) => !this.#cameInstead.includes(row));
    if (!nameOf(this.element) || others.some((row) => stopsIn(row).some(this.#isLike))) return;
    return this.#cameInstead.flatMap((part) => stopsIn(part)).find(this.#isLike);
  }

  /** The first stop behind the gap, else the last one before it, in the smallest part that has any. */
  #nearest() {
    let { parent: part, next } = this.#gap ?? {};
    let own: Element | undefined;
    while (part?.isConnected) {
      const stops = stopsIn(part);
      const isBehind = (stop: HTMLElement) =>
        next?.isConnected &&
        (next.contains(stop) ||
          next.compareDocumentPosition(stop) & Node.DOCUMENT_POSITION_FOLLOWING);
      const stop = stops.find(isBehind) ?? stops.at(-1);
      if (stop) {
        const row = [...part.children].find((child) => child.contains(stop))!;
        const isForRow = [row, ...stopsIn(row)].some(this.#isLike);
        if (!isForRow || stop.matches('a[href]')) return stop;
        return asHome((own ?? (row === stop ? part : row)) as HTMLElement);
      }
      if (part.matches(`main, ${OVERLAYS}`)) return;
      own = part;
      next = part.nextSibling;
      part = part.parentElement ?? undefined;
    }
  }
}

let focused: FocusHome | undefined;
/** What had the focus before a menu took it. */
let opener: FocusHome | undefined;

/** What will have the focus again: a field that rests, a button at work. */
export const focusAtRest = () =>
  focused?.element.matches(':disabled') ? focused.element : undefined;

/** A field or button that rests has it as soon as it is awake, unless its person has gone on by then. */
export function giveFocus(element: HTMLElement) {
  if (element.matches(':disabled')) {
    focused?.release();
    focused = new FocusHome(element);
  } else element.focus({ preventScroll: true });
}

function followChanges(records: MutationRecord[]) {
  for (const home of homes) if (home.hasGone()) home.follow(records);
  const lost = focused;
  const { activeElement, body } = document;
  if (!lost || (activeElement !== body && activeElement !== lost.element)) return;
  const emptied = lost.findEmptied();
  if (emptied) return lead(emptied);
  if (activeElement !== body) return;
  // A button that was at work has done it, and the fields around it are awake again.
  if (records.some(({ type, target }) => type === 'attributes' && target.contains(lost.element)))
    return lost.element.focus({ preventScroll: true });
  const wasTaken = ({ removedNodes }: MutationRecord) =>
    [...removedNodes].some((removed) => removed.contains(lost.element));
  if (!records.some(wasTaken)) return;
  // Whoever took it away may know a better place.
  requestAnimationFrame(() => {
    if (lost !== focused || document.activeElement !== document.body) return;
    const overlay = lost.element.closest(OVERLAYS);
    lead(overlay && !overlay.isConnected ? opener?.find() : lost.find());
  });
}

function lead(home: HTMLElement | undefined) {
  if (!home || !isInteractiveUnderModals(home) || (isTextField(home) && isPhone())) return;
  home.focus({ preventScroll: true });
}

/**
 * The focus always has a home: when the focused element goes away, what stands nearest has it, instead of
 * the top of the page. Who takes an element away and knows a better place focuses that one.
 */
export function keepFocusAtHome(): () => void {
  function remember() {
    const { activeElement } = document;
    if (activeElement === focused?.element) return;
    if (activeElement?.closest('[data-popover]')) opener ??= focused;
    else if (activeElement !== document.body) {
      opener?.release();
      opener = undefined;
    }
    if (focused !== opener) focused?.release();
    focused =
      activeElement instanceof HTMLElement && activeElement !== document.body
        ? new FocusHome(activeElement)
        : undefined;
  }
  /** Whoever puts the focus down on purpose, such as a phone's keyboard, has no use for another home. */
  const letGo = ({ target, relatedTarget }: FocusEvent) => {
    const left = target as HTMLElement;
    // An element that is being taken away tells so while it is still there.
    queueMicrotask(() => {
      if (relatedTarget || !left.isConnected || left.matches(':disabled')) return;
      if (document.hasFocus()) remember();
    });
  };
  /** Held down, Enter presses once, whatever has the focus by then. */
  const pressOnce = (event: KeyboardEvent) => {
    const { key, repeat, target } = event;
    const isWriting = target instanceof HTMLElement && target.matches(WRITTEN_IN);
    if (key === 'Enter' && repeat && !isWriting) event.preventDefault();
  };
  const stops = [
    on(document, 'keydown', pressOnce, { capture: true }),
    on(document, 'focusin', remember),
    on(document, 'focusout', letGo),
    // A press beside everything leaves the focus nowhere on purpose.
    on(document, 'click', remember, { capture: true }),
  ];
  return () => stops.forEach((stop) => stop());
}
