/*
 * Checks that the tab stop of a scrolling list comes and goes with its overflow.
 */
import { expect, test } from 'vitest';
import { scrollByKeys } from '#components/common/scrollByKeys.ts';

test('Tab leads to a list while it is too long, and no longer once rows have left it', async () => {
  const list = document.createElement('ul');
  list.style.cssText = 'max-height: 50px; overflow: auto';
  for (const row of [document.createElement('li'), document.createElement('li')]) {
    row.style.height = '40px';
    list.append(row);
  }
  document.body.append(list);
  const stop = scrollByKeys(list);
  // Two rows of 40 px overflow 50 px, one does not. Polling is needed because a ResizeObserver
  // reports later.
  await expect.poll(() => list.tabIndex).toBe(0);
  list.lastElementChild!.remove();
  await expect.poll(() => list.hasAttribute('tabindex')).toBe(false);
  stop?.();
  list.remove();
});
