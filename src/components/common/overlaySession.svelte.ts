import { tick, untrack } from 'svelte';
import type { Attachment } from 'svelte/attachments';
import { on } from 'svelte/events';
import { focusAtRest, FocusHome, giveFocus } from '#app/focusHome.ts';
import {
  isInteractiveUnderModals,
  lockBodyScroll,
  topmostModal,
  whenTopmostModal,
} from '#app/overlayStack.ts';
import { isComposing } from '#base/composing.ts';
import { runWhenIdle } from '#base/idle.ts';
import { findTitleId } from '#components/common/dialogLabels.ts';
import { loadFocusTrap } from '#components/common/focusTrap.ts';
import { holdsOpenPopover, lastingFocus } from '#components/common/overlayPopovers.ts';

export interface OverlayOptions {
  /** Begins the ids that the overlay gives out. */
  name: string;
  isOpen: () => boolean;
  /** Answers Escape or Enter while the overlay lies on top. True takes the key from everybody else. */
  onKey: (event: KeyboardEvent) => boolean;
  onClose?: () => void;
  /** Lies at the end of the body, above everything that was open before. */
  inBody?: boolean;
  /** Marks an overlay that leaves slowly. The page stays still until `finish` is called. */
  leavingClass?: string;
  /** The first match inside takes the focus, else the box. Empty: the first element that Tab reaches. */
  initialFocus?: () => string;
  /** Takes the focus afterwards, in place of the element that had it before. */
  returnFocus?: () => HTMLElement | null | undefined;
  /** Whether a press outside goes through. Toasts can always be pressed. */
  allowsPress?: (target: Element) => boolean;
  /** Moves the focus without scrolling the page. */
  preventScroll?: boolean;
}

/**
 * What lies in the body has left the root where Svelte hears presses. Without a listener here, a text inside
 * that listens for itself would swallow them for all that stands around it.
 */
let pressesInBody: (() => void) | undefined;

const outsideDialogs = (target: Element) => !target.closest('.modal-content');

let sessions = 0;
/** By their outermost elements. */
const sessionOf = new WeakMap<Element, OverlaySession>();

/**
 * What all overlays have in common while they are open: their place in the stack, the keys, the page
 * held still, the focus kept inside and given back. It is made while its component is created; the
 * component puts `root` on the outermost element and `box` on the dialog itself.
 */
export class OverlaySession {
  #options: OverlayOptions;
  #id: string;
  #root = $state.raw<HTMLElement>();
  #box: HTMLElement | undefined;
  #isOpen = $derived.by(() => this.#options.isOpen());
  /** Rises with each opening and closing; what an earlier one still wanted to do is dropped. */
  #turn = 0;
  #active = false;
  #removed = false;
  #returnTo: FocusHome | undefined;
  /** The overlay that this one was opened from. */
  #around: OverlaySession | undefined;
  #releaseScroll: (() => void) | undefined;

  /** The id of the first heading in the box; empty when there is none. */
  titleId = $state('');

  constructor(options: OverlayOptions) {
    this.#options = options;
    this.#id = `${options.name}-${++sessions}`;
    $effect(() => runWhenIdle(() => void loadFocusTrap().catch(() => {})));
    $effect(() => () => {
      this.#removed = true;
      // Taken away while it was still leaving.
      this.finish();
    });
    // Before the content exists, since it may take the focus at once.
    $effect.pre(() => {
      if (this.#isOpen) untrack(() => this.#rememberFocus());
    });
    $effect(() => {
      const root = this.#root;
      if (root && this.#isOpen) return untrack(() => this.#open(root));
    });
  }

  readonly root: Attachment<HTMLElement> = (root) => {
    this.#root = root;
    sessionOf.set(root, this);
    return () => {
      root.remove();
      this.#root = undefined;
    };
  };

  readonly box: Attachment<HTMLElement> = (box) => {
    this.#box = box;
  };

  /** The overlay has left the screen: the page scrolls again and gets its focus back. */
  readonly finish = () => {
    if (this.#active) return;
    this.#releaseScroll?.();
    this.#releaseScroll = undefined;
    const [turn, root] = [this.#turn, this.#root];
    requestAnimationFrame(() => {
      if (turn !== this.#turn) return;
      const [target, { activeElement, body }] = [this.#findHome(), document];
      this.#returnTo?.release();
      this.#returnTo = undefined;
      const unclaimed = !activeElement || activeElement === body || root?.contains(activeElement);
      if (target && unclaimed && isInteractiveUnderModals(target, root)) giveFocus(target);
    });
  };

  /** When the overlay below closes as well, back to where that one was opened. */
  #findHome(asked = new Set<OverlaySession>()): HTMLElement | undefined {
    const around = this.#around;
    // Each of two may have been opened from the other.
    const goesOn = around && !around.#active && !asked.add(this).has(around);
    return goesOn ? around.#findHome(asked) : this.#returnTo?.find();
  }

  #rememberFocus() {
    // Reopened before the focus had gone back.
    if (this.#returnTo) return;
    const focused =
      this.#options.returnFocus?.() ?? lastingFocus(document.activeElement) ?? focusAtRest();
    const around = sessionOf.get(focused?.closest('.modal') ?? document.body);
    // What was chosen in a sheet that goes with it leads back to where the sheet was opened.
    const isLeaving = around && !around.#isOpen;
    const home = isLeaving ? around.#returnTo?.find() : focused;
    this.#around = isLeaving ? undefined : around;
    if (home?.isConnected && !this.#root?.contains(home)) this.#returnTo = new FocusHome(home);
  }

  #open(root: HTMLElement) {
    const { inBody, leavingClass } = this.#options;
    const turn = ++this.#turn;
    this.#active = true;
    root.removeAttribute('aria-hidden');
    if (leavingClass) root.classList.remove(leavingClass);
    if (inBody) pressesInBody ??= on(document.body, 'click', () => {});
    if (inBody && root !== document.body.lastElementChild) document.body.append(root);
    this.#releaseScroll ??= lockBodyScroll(this.#id);

    const stopKeys = on(window, 'keydown', (event) => this.#answerKey(event, root), {
      capture: true,
    });
    let stopWaiting = () => {};
    let releaseFocus = () => {};
    void tick().then(() => {
      if (turn !== this.#turn) return;
      this.titleId = findTitleId(this.#box ?? root, `${this.#options.name}-title-${this.#id}`);
      stopWaiting = whenTopmostModal(root, async () => {
        const trapFocus = await loadFocusTrap();
        if (turn === this.#turn) releaseFocus = trapFocus(root, this.#trapSettings(root));
      });
    });

    return () => {
      stopKeys();
      stopWaiting();
      releaseFocus();
      this.#close(root);
    };
  }

  #close(root: HTMLElement) {
    const { leavingClass, onClose } = this.#options;
    this.#turn += 1;
    this.#active = false;
    if (this.#removed) return this.finish();
    if (leavingClass) {
      // The overlay below takes over at once.
      root.setAttribute('aria-hidden', 'true');
      root.classList.add(leavingClass);
    } else this.finish();
    onClose?.();
  }

  #trapSettings(root: HTMLElement) {
    const { initialFocus, allowsPress = outsideDialogs, preventScroll } = this.#options;
    const fallback = this.#box ?? root;
    const selector = initialFocus?.();
    return {
      fallback,
      preventScroll,
      initialFocus: () =>
        selector ? (fallback.querySelector<HTMLElement>(selector) ?? fallback) : undefined,
      allowsPress: (target: Element) =>
        // Scripts save files by pressing a link of their own.
        target.closest('[data-sonner-toast], a[download]') !== null || allowsPress(target),
    };
  }

  #answerKey(event: KeyboardEvent, root: HTMLElement) {
    if (event.key !== 'Escape' && event.key !== 'Enter') return;
    // While Chinese text is composed, both keys belong to the input method.
    if (isComposing(event)) return;
    if (topmostModal() !== root || holdsOpenPopover(root) || !this.#options.onKey(event)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  }
}
