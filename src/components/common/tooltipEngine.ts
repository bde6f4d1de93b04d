import { autoUpdate, computePosition, flip, offset, shift, type Placement } from '@floating-ui/dom';
import { on } from 'svelte/events';
import { popoverHome } from '#components/common/overlayPopovers.ts';

export type TooltipContent = { text: string } | { html: string } | { element: Element | null };

export interface TooltipOptions {
  placement: Placement;
  /** Pixels along the anchor and away from it. */
  offset: [along: number, away: number];
  theme: string;
  /** Whether a finger opens it too. */
  touch: boolean;
  /** It stays while the pointer is on it, and what it holds can be used. */
  interactive: boolean;
  hideDuration: number;
}

/** Time to cross the gap between the anchor and an interactive box. */
const CROSSING = 120;

const KEYBOARD_FOCUS = ':focus-visible, :has(:focus-visible)';

let boxes = 0;

/** A box that shows itself while the pointer is on its anchor, or the anchor has the focus. */
export class FloatingTooltip {
  #anchor: HTMLElement;
  #content: TooltipContent;
  #options: TooltipOptions;
  #box: HTMLElement | undefined;
  /** Where an element of the page came from; it goes back when the box closes. */
  #home: Element | null = null;
  #id = `tooltip-${++boxes}`;
  #stopAnchor: (() => void)[];
  #stopBox: (() => void)[] = [];
  #leaving: ReturnType<typeof setTimeout> | undefined;

  constructor(anchor: HTMLElement, content: TooltipContent, options: TooltipOptions) {
    this.#anchor = anchor;
    this.#content = content;
    this.#options = options;
    const enter = ({ pointerType }: PointerEvent) => {
      if (options.touch || pointerType !== 'touch') this.show();
    };
    this.#stopAnchor = [
      on(anchor, 'pointerenter', enter),
      on(anchor, 'pointerleave', () => this.#leave()),
      on(anchor, 'focusin', () => anchor.matches(KEYBOARD_FOCUS) && this.show()),
      on(anchor, 'focusout', () => this.#leave()),
      // Who presses has read it, and may be opening a menu in its place.
      on(anchor, 'pointerdown', () => this.hide()),
    ];
  }

  setContent(content: TooltipContent) {
    this.#content = content;
    if (this.#box) this.#fill(this.#box);
  }

  show() {
    clearTimeout(this.#leaving);
    if (this.#box) return;
    const { interactive, theme } = this.#options;
    const box = document.createElement('div');
    box.className = 'tn-tooltip';
    box.id = this.#id;
    box.role = 'tooltip';
    box.dataset.theme = theme;
    Object.assign(box.style, { position: 'fixed', pointerEvents: interactive ? '' : 'none' });
    this.#fill(box);
    popoverHome(this.#anchor).append(box);
    this.#box = box;
    this.#control.setAttribute('aria-describedby', this.#id);
    this.#stopBox = [
      autoUpdate(this.#anchor, box, () => void this.#place(box)),
      on(window, 'keydown', ({ key }) => key === 'Escape' && this.hide(), { capture: true }),
      on(box, 'pointerenter', () => clearTimeout(this.#leaving)),
      on(box, 'pointerleave', () => this.#leave()),
    ];
  }

  hide() {
    clearTimeout(this.#leaving);
    const box = this.#box;
    if (!box) return;
    this.#box = undefined;
    for (const stop of this.#stopBox) stop();
    if (this.#control.getAttribute('aria-describedby') === this.#id)
      this.#control.removeAttribute('aria-describedby');
    const fade = box.animate({ opacity: 0 }, { duration: this.#options.hideDuration });
    fade.onfinish = () => {
      this.#home?.append(...box.children);
      box.remove();
    };
  }

  destroy() {
    for (const stop of this.#stopAnchor) stop();
    this.hide();
  }

  /** The button or link that the anchor wraps. */
  get #control() {
    return this.#anchor.querySelector('button, a[href], input, [tabindex]') ?? this.#anchor;
  }

  #leave() {
    clearTimeout(this.#leaving);
    const hideUnlessWanted = () => {
      if (!this.#anchor.matches(`:hover, ${KEYBOARD_FOCUS}`)) this.hide();
    };
    this.#leaving = setTimeout(hideUnlessWanted, this.#options.interactive ? CROSSING : 0);
  }

  #fill(box: HTMLElement) {
    const content = this.#content;
    if ('text' in content) box.textContent = content.text;
    // oxlint-disable-next-line safety/raw-html -- the content comes sanitised
    else if ('html' in content) box.innerHTML = content.html;
    else if (content.element) {
      this.#home = content.element.parentElement;
      box.replaceChildren(content.element);
    }
  }

  async #place(box: HTMLElement) {
    const [along, away] = this.#options.offset;
    const { x, y } = await computePosition(this.#anchor, box, {
      strategy: 'fixed',
      placement: this.#options.placement,
      middleware: [offset({ mainAxis: away, crossAxis: along }), flip(), shift({ padding: 8 })],
    });
    Object.assign(box.style, { left: `${x}px`, top: `${y}px` });
  }
}
