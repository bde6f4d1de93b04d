import { onDestroy } from 'svelte';
import { on } from 'svelte/events';
import { afterNavigate, snapshot } from '$app/navigation';
import { page } from '$app/state';

/** What a page shows may still be on its way. Later the person has begun anew. */
const LONGEST = 3000;

/** Whoever goes back to a page finds it where they left it. Called while the page is created. */
export function keepScroll(scroller: () => HTMLElement | undefined) {
  let stop = () => {};
  onDestroy(() => stop());
  // Between its own tabs a page scrolls by itself.
  let isReturn = false;
  afterNavigate(({ type, from, to }) => {
    isReturn = type === 'popstate' && from?.url.pathname !== to?.url.pathname;
  });
  snapshot({
    id: `scroll:${page.url.pathname}`,
    capture: () => scroller()?.scrollTop ?? 0,
    restore(top: number) {
      const element = scroller();
      if (isReturn && element && top) stop = scrollTo(element, top);
    },
  });
}

/** Scrolls as soon as there is enough on the page, unless the person or the page has scrolled first. */
function scrollTo(element: HTMLElement, top: number) {
  const growth = new ResizeObserver(scroll);
  const timer = setTimeout(stop, LONGEST);
  const hands = ['wheel', 'pointerdown', 'keydown'].map((event) => on(element, event, stop));
  let reached = 0;
  function stop() {
    clearTimeout(timer);
    growth.disconnect();
    for (const release of hands) release();
  }
  function scroll() {
    if (element.scrollTop !== reached) return stop();
    element.scrollTop = top;
    reached = element.scrollTop;
    if (reached > top - 1) stop();
  }
  for (const part of element.children) growth.observe(part);
  scroll();
  return stop;
}
