import { tick } from 'svelte';
import type { Attachment } from 'svelte/attachments';
import { on } from 'svelte/events';
import { scrollBehavior } from '#app/motion.ts';
import { messageElementId } from '#chat/anchors.ts';
import type { ChatSession } from '#chat/chatSession.svelte.ts';

/** As long as something unfolds. */
const UNFOLDING = 400;
const NEAR_END = 40;

/**
 * The scroll area of a conversation. While the reader follows the end it stays in view, whatever
 * grows: words, formulas, pictures, the composer. Whoever has scrolled up is left alone.
 */
export class ThreadScroll {
  /** Something of the conversation lies under the upper edge. */
  scrolled = $state(false);
  #session: () => ChatSession;
  #area: HTMLElement | undefined;
  #unfolding: ReturnType<typeof setTimeout> | undefined;

  constructor(session: () => ChatSession) {
    this.#session = session;
  }

  get #follows() {
    return this.#session().autoScroll && !this.#unfolding;
  }

  /** The area holds one element, the conversation. */
  readonly follow: Attachment<HTMLElement> = (area) => {
    this.#area = area;
    let frame = 0;
    const keepEnd = () => {
      if (this.#follows) area.scrollTop = area.scrollHeight;
    };
    const growth = new ResizeObserver(keepEnd);
    growth.observe(area);
    growth.observe(area.firstElementChild!);
    keepEnd();

    const releases = [
      on(area, 'scroll', () => {
        frame ||= requestAnimationFrame(() => {
          frame = 0;
          this.scrolled = area.scrollTop > 8;
          this.#session().onScroll(area);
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

  /** What the reader unfolds is there to be read: the page stays, and follows on only if little came. */
  #unfold() {
    clearTimeout(this.#unfolding);
    this.#unfolding = setTimeout(() => {
      this.#unfolding = undefined;
      const area = this.#area;
      if (area && area.scrollHeight - area.scrollTop - area.clientHeight > NEAR_END)
        this.#session().autoScroll = false;
    }, UNFOLDING);
  }

  readonly toEnd = async (behavior: ScrollBehavior = 'auto') => {
    await tick();
    if (this.#follows) this.#area?.scrollTo({ top: this.#area.scrollHeight, behavior });
  };

  readonly toMessage = async (id: string) => {
    await tick();
    const message = document.getElementById(messageElementId(id));
    message?.scrollIntoView({ behavior: scrollBehavior(), block: 'start' });
  };
}
