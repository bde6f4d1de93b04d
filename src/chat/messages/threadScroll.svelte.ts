import { tick, untrack } from 'svelte';
import type { Attachment } from 'svelte/attachments';
import { on } from 'svelte/events';
import { messageElementId } from '#app/anchors.ts';
import { scrollBehavior } from '#app/motion.ts';
import { lowWindow, scrollAreaOf } from '#chat/messages/scrollArea.ts';
import type { ChatSession } from '#chat/session/chatSession.svelte.ts';

/** As long as something unfolds, in milliseconds. */
const UNFOLDING = 400;
/** A movement of the page this soon after a touch of the reader is theirs. */
const BY_HAND = 300;
/** Pixels from the end at which a jump upwards leaves it, and at which it is followed again. */
const LEAVES_END = 168;
const REACHES_END = 40;

/**
 * The scroll area of a conversation. While the reader follows the end it stays in view, whatever
 * grows: words, formulas, pictures, the composer. Whoever has scrolled up is left alone.
 */
export class ThreadScroll {
  /** Something of the conversation lies under the upper edge. */
  scrolled = $state(false);
  #session: () => ChatSession;
  #area: HTMLElement | undefined;
  #messages: HTMLElement | undefined;
  #unfolding: ReturnType<typeof setTimeout> | undefined;
  #top = 0;
  #height = 0;
  /** As far as is known without asking the page, which would lay it out at once. */
  #isAtEnd = false;
  #movesUp = false;
  #touchedAt = -Infinity;

  constructor(session: () => ChatSession) {
    this.#session = session;
  }

  get #follows() {
    return this.#session().autoScroll && !this.#unfolding;
  }

  /** The element holds one other, the conversation. */
  readonly follow: Attachment<HTMLElement> = (messages) => {
    // A window that is turned or magnified may scroll another element.
    void lowWindow.current;
    const area = scrollAreaOf(messages)!;
    this.#area = area;
    if (messages === this.#messages) area.scrollTop = this.#top;
    this.#messages = messages;
    let frame = 0;
    const keepEnd = () => {
      this.#isAtEnd = this.#follows;
      if (!this.#isAtEnd) return;
      area.scrollTop = area.scrollHeight;
      this.#remember(area);
    };
    const growth = new ResizeObserver(keepEnd);
    growth.observe(area);
    for (const part of [messages.firstElementChild, messages.nextElementSibling])
      if (part) growth.observe(part);
    untrack(keepEnd);

    const touch = () => (this.#touchedAt = performance.now());
    const releases = [
      on(area, 'wheel', touch),
      on(area, 'touchmove', touch),
      on(area, 'keydown', touch),
      on(area, 'pointerdown', touch),
      on(area, 'pointermove', ({ buttons }) => buttons && touch()),
      on(area, 'scroll', () => {
        this.#isAtEnd = this.#distance <= 1;
        this.#movesUp = area.scrollTop < this.#top && !this.#isAtEnd;
        const isStill = area.scrollHeight === this.#height;
        this.#remember(area);
        const byHand = performance.now() - this.#touchedAt < BY_HAND;
        if (this.#movesUp && (isStill || byHand)) this.#session().leaveEnd();
        // Text that comes and goes moves the page as well: the rest is judged once it has settled.
        frame ||= requestAnimationFrame(() => {
          frame = 0;
          setTimeout(() => this.#settle());
        });
      }),
      on(area, 'click', ({ target }) => {
        if (target instanceof Element && target.closest('[aria-expanded], summary')) this.#unfold();
      }),
    ];
    return () => {
      growth.disconnect();
      cancelAnimationFrame(frame);
      clearTimeout(this.#unfolding);
      this.#unfolding = undefined;
      for (const release of releases) release();
      if (this.#area !== area) return;
      this.#area = undefined;
      this.scrolled = false;
    };
  };

  #remember({ scrollTop, scrollHeight }: HTMLElement) {
    this.#top = scrollTop;
    this.#height = scrollHeight;
  }

  get #distance() {
    const { scrollHeight = 0, scrollTop = 0, clientHeight = 0 } = this.#area ?? {};
    return scrollHeight - scrollTop - clientHeight;
  }

  /** Whoever comes down to the end follows it again. */
  #settle() {
    if (!this.#area) return;
    this.scrolled = this.#top > 8;
    if (this.#movesUp && this.#distance > LEAVES_END) this.#session().leaveEnd();
    if (this.#isAtEnd || (!this.#movesUp && this.#distance <= REACHES_END))
      this.#session().autoScroll = true;
  }

  /** What the reader unfolds is there to be read: the page stays, and follows on only if little came. */
  #unfold() {
    clearTimeout(this.#unfolding);
    this.#unfolding = setTimeout(() => {
      this.#unfolding = undefined;
      if (this.#distance > REACHES_END) this.#session().leaveEnd();
    }, UNFOLDING);
  }

  /** Whoever is at the end already stays there, with each word that comes. */
  readonly toEnd = async (behavior: ScrollBehavior = 'auto') => {
    await tick();
    if (this.#isAtEnd) return;
    if (this.#follows) this.#area?.scrollTo({ top: this.#area.scrollHeight, behavior });
  };

  readonly toMessage = async (id: string) => {
    await tick();
    const message = document.getElementById(messageElementId(id));
    message?.scrollIntoView({ behavior: scrollBehavior(), block: 'start' });
  };
}
