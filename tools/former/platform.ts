/** What browsers of former years lack beside the language itself, as far as the client needs it. */
import '@formatjs/intl-listformat/polyfill.js';
import '@formatjs/intl-listformat/locale-data/en.js';
import '@formatjs/intl-listformat/locale-data/zh.js';
import '@formatjs/intl-relativetimeformat/polyfill.js';
import '@formatjs/intl-relativetimeformat/locale-data/en.js';
import '@formatjs/intl-relativetimeformat/locale-data/zh.js';

/** Adds members that are missing. */
function complete(owner: object, members: Record<string, unknown>) {
  // A name found anywhere on the prototype chain counts as present, so the browser's own member
  // stays. What is added isn't enumerable.
  for (const [name, value] of Object.entries(members))
    if (!(name in owner))
      Object.defineProperty(owner, name, { value, writable: true, configurable: true });
}

complete(window, {
  /** Keeps what it should let go of: a page doesn't live that long. */
  WeakRef: class {
    #target: unknown;
    constructor(target: unknown) {
      this.#target = target;
    }
    deref() {
      return this.#target;
    }
  },
  FinalizationRegistry: class {
    /**
     * The standard doesn't promise that a callback ever runs, so doing nothing keeps within it.
     */
    register() {}
    unregister() {}
  },
  TextDecoderStream: class {
    /**
     * Returning an object makes new hand out the stream itself instead of an instance of this
     * class.
     */
    constructor() {
      const decoder = new TextDecoder();
      return new TransformStream<Uint8Array, string>({
        // A character may be cut between two pieces: of the bytes E2 82 AC the first two are held
        // back until the third comes.
        transform: (piece, output) => output.enqueue(decoder.decode(piece, { stream: true })),
        flush: (output) => output.enqueue(decoder.decode()),
      });
    }
  },
  reportError(error: unknown) {
    // Thrown from a timer, the error reaches the window as uncaught while the caller goes on.
    setTimeout(() => {
      throw error;
    });
  },
});

complete(AbortSignal, {
  timeout(time: number) {
    const controller = new AbortController();
    setTimeout(() => controller.abort(), time);
    return controller.signal;
  },
  any(signals: AbortSignal[]) {
    const controller = new AbortController();
    const abort = () => controller.abort();
    // A signal that has already aborted sends no event any more, so its state is asked first.
    for (const signal of signals)
      if (signal.aborted) abort();
      else signal.addEventListener('abort', abort);
    return controller.signal;
  },
});

function replaceChildren(this: ParentNode, ...children: (Node | string)[]) {
  while (this.lastChild) this.lastChild.remove();
  this.append(...children);
}
complete(Document.prototype, { replaceChildren });
complete(DocumentFragment.prototype, { replaceChildren });
complete(Element.prototype, {
  replaceChildren,
  toggleAttribute(this: Element, name: string, isWanted = !this.hasAttribute(name)) {
    if (isWanted) this.setAttribute(name, '');
    else this.removeAttribute(name);
    return isWanted;
  },
  getAnimations: () => [],
  checkVisibility(this: Element) {
    // An element without a box, as under display: none, has no rectangles.
    return this.getClientRects().length > 0 && getComputedStyle(this).visibility === 'visible';
  },
});

if (!('inert' in HTMLElement.prototype))
  Object.defineProperty(HTMLElement.prototype, 'inert', {
    configurable: true,
    get(this: HTMLElement) {
      return this.hasAttribute('inert');
    },
    set(this: HTMLElement, isInert: boolean) {
      this.toggleAttribute('inert', isInert);
    },
  });

if ('Animation' in window && !('finished' in Animation.prototype))
  Object.defineProperty(Animation.prototype, 'finished', {
    configurable: true,
    get(this: Animation) {
      return new Promise((done) => {
        if (this.playState === 'finished') done(this);
        else this.addEventListener('finish', () => done(this));
      });
    },
  });

complete(Intl, {
  /** A letter, and the marks and joined signs that belong to it. */
  Segmenter: class {
    /**
     * Two regional signs make one flag, so four make two segments. A joiner takes the next sign
     * along: woman, joiner, girl is one segment. Empty text matches nothing and gives an empty
     * list.
     */
    segment = (text: string) =>
      Array.from(
        text.match(/(?:\p{RI}{2}|[^])(?:[\p{M}\u{1f3fb}-\u{1f3ff}]|\u200d[^])*/gu) ?? [],
        (segment) => ({ segment }),
      );
  },
});

const DATES: Record<string, Intl.DateTimeFormatOptions> = {
  short: { year: 'numeric', month: 'numeric', day: 'numeric' },
  medium: { year: 'numeric', month: 'short', day: 'numeric' },
  long: { year: 'numeric', month: 'long', day: 'numeric' },
  full: { year: 'numeric', month: 'long', day: 'numeric', weekday: 'long' },
};
const Format = Intl.DateTimeFormat;
// A browser that doesn't know dateStyle ignores it, and then resolvedOptions doesn't name it.
if (!('dateStyle' in new Format('en', { dateStyle: 'short' }).resolvedOptions()))
  Intl.DateTimeFormat = new Proxy(Format, {
    construct(
      _,
      [locale, { dateStyle, timeStyle, ...options } = {} as Intl.DateTimeFormatOptions],
    ) {
      const time = timeStyle && { hour: 'numeric', minute: '2-digit' };
      // A medium date with a timeStyle becomes year, short month, day, hour and minute. The two
      // style names are left out, and single options come last, so they win over the table.
      return new Format(locale, { ...(dateStyle && DATES[dateStyle]), ...time, ...options });
    },
  });
