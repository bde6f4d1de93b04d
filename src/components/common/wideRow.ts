import type { Attachment } from 'svelte/attachments';
import { on } from 'svelte/events';

const isCut = ({ scrollWidth, clientWidth }: HTMLElement) => scrollWidth > clientWidth;

/** For a row that may be wider than its place: the wheel moves it sideways. */
export const scrollSideways: Attachment<HTMLElement> = (row) =>
  on(
    row,
    'wheel',
    (event) => {
      const { deltaX, deltaY, ctrlKey } = event;
      if (ctrlKey || Math.abs(deltaY) <= Math.abs(deltaX) || !isCut(row)) return;
      event.preventDefault();
      row.scrollLeft += deltaY;
    },
    { passive: false },
  );

/** For tabs or links in such a row: the current one is in view. */
export const keepCurrentInView: Attachment<HTMLElement> = (row) => {
  function show() {
    const current = row.querySelector(
      '[aria-selected="true"], [aria-current="page"], [aria-pressed="true"]',
    );
    if (!current || !isCut(row)) return;
    const [tab, view] = [current.getBoundingClientRect(), row.getBoundingClientRect()];
    if (tab.left >= view.left && tab.right <= view.right) return;
    row.scrollLeft += tab.left - view.left - parseFloat(getComputedStyle(row).paddingLeft);
  }
  const changes = new MutationObserver(show);
  const attributeFilter = ['aria-selected', 'aria-current', 'aria-pressed'];
  // Counts that arrive late push it out of view.
  changes.observe(row, { attributeFilter, subtree: true, childList: true });
  const sizes = new ResizeObserver(show);
  sizes.observe(row);
  return () => {
    changes.disconnect();
    sizes.disconnect();
  };
};
