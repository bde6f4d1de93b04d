/*
 * Renders 3000 rows and counts the list items at the top, at the end and around printing, so that
 * a list which quietly draws everything is noticed.
 */
import { createRawSnippet } from 'svelte';
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-svelte';
import LongRows from '#components/common/LongRows.svelte';

test('of thousands of rows a few are on the page: what one sees, and what one holds', async () => {
  const rows = Array.from({ length: 3000 }, (_, place) => ({ id: `Row ${place}` }));
  const row = createRawSnippet<[{ id: string }]>((row) => ({
    render: () => `<button style="height: 30px">${row().id}</button>`,
  }));
  const screen = await render(LongRows, { rows, rowHeight: 30, row });
  const box = screen.container;
  // Ten rows of 30 pixels fill the 300, so a limit of 200 leaves ample room for rows kept ready
  // outside the view.
  Object.assign(box.style, { height: '300px', overflow: 'auto' });
  const named = (name: string) => screen.getByRole('button', { name, exact: true });

  await expect.element(named('Row 0')).toBeVisible();
  await expect.poll(() => box.querySelectorAll('li').length).toBeLessThan(200);
  named('Row 0').element().focus();

  box.scrollTop = box.scrollHeight;
  await expect.element(named('Row 2999')).toBeInViewport();
  await expect.poll(() => box.querySelectorAll('li').length).toBeLessThan(200);
  await expect.element(named('Row 0')).toHaveFocus();
  // A row from the middle, neither in view nor focused, must be gone.
  await expect.element(named('Row 1500')).not.toBeInTheDocument();

  // Nobody scrolls on paper.
  dispatchEvent(new Event('beforeprint'));
  // Counted without polling: all rows must be there when the dispatch returns.
  expect(box.querySelectorAll('li')).toHaveLength(3000);
  dispatchEvent(new Event('afterprint'));
  await expect.poll(() => box.querySelectorAll('li').length).toBeLessThan(300);
});
