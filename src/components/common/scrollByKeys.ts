import type { Attachment } from 'svelte/attachments';

let watcher: ResizeObserver | undefined;

/**
 * What is larger than its place scrolls by the arrow keys, after Tab has led there. While all of it is in
 * view, Tab passes by. It needs a role and a name.
 */
export const scrollByKeys: Attachment<HTMLElement> = (place) => {
  const update = (scroller: HTMLElement) => {
    const { scrollWidth, clientWidth, scrollHeight, clientHeight } = scroller;
    if (scrollWidth > clientWidth || scrollHeight > clientHeight + 1) scroller.tabIndex = 0;
    else scroller.removeAttribute('tabindex');
  };
  watcher ??= new ResizeObserver((entries) => {
    for (const { target } of entries) {
      const scroller = target.closest<HTMLElement>('[data-scroll-by-keys]');
      // A row that was taken out of its list is told of once more.
      if (scroller) update(scroller);
    }
  });
  place.dataset.scrollByKeys = '';
  const watched = [place, ...place.children];
  for (const element of watched) watcher.observe(element);
  return () => watched.forEach((element) => watcher?.unobserve(element));
};
