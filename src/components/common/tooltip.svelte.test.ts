/*
 * Checks which markup a tooltip keeps, and how boxes open, update and close as the pointer moves
 * between anchors.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-svelte';
import Tooltips from '#components/common/fixtures/Tooltips.svelte';
import { sanitizeTooltipHtml } from '#components/common/tooltipHtml.ts';

const STYLED = '<b style="color:red;height:1.2em">1</b>';

// Inline styles go, except inside katex, where the height stays and the colour still goes.
test.each([
  ['<i onclick="x()">a</i><script>b()</script><svg></svg>', '<i>a</i>'],
  [STYLED, '<b>1</b>'],
  [`<p class="katex">${STYLED}</p>`, '<p class="katex"><b style="height:1.2em">1</b></p>'],
])('makes %s safe', async (html, safe) => {
  expect(await sanitizeTooltipHtml(html)).toBe(safe);
});

test('shows on pointing, follows its text and goes with the pointer', async () => {
  const screen = await render(Tooltips);
  await screen.getByText('Markup').hover();
  await expect.element(screen.getByRole('tooltip')).toHaveTextContent('Copy link');
  // The box is open by now, so new content has to refill it in place.
  await screen.rerender({ content: 'a <b>bold</b> one' });
  await expect.element(screen.getByRole('tooltip')).toHaveTextContent('a bold one');

  await screen.getByText('Letters').hover();
  await expect.element(screen.getByText('a <b>bold</b> one')).toBeVisible();
  await screen.getByText('Element').hover();
  await expect.element(screen.getByText('Three tags')).toBeVisible();
  // A closed box stays in the page until its fade ends, so two can exist for a moment.
  await expect.poll(() => screen.getByRole('tooltip').elements()).toHaveLength(1);
  await screen.getByText('Letters').hover();
  // The element moves back to its old parent after the fade, so it is hidden and not gone.
  await expect.element(screen.getByText('Three tags')).not.toBeVisible();
});
