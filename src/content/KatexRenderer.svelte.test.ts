/*
 * Checks in a real browser that formulas are drawn only where they are needed: up to a limit on
 * screen, all of them for printing, and again when scrolled back into view.
 */
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-svelte';
import Markdown from '#content/Markdown.svelte';
import { MAX_ACTIVE_MATH_RENDERS } from '#content/renderSchedule.ts';

/**
 * 70 is more than the limit, so some have to wait.
 */
const formulas = Array.from({ length: 70 }, (_, at) => `$x_{${at}}$`);
const drawn = () => document.querySelectorAll('[role=math] .katex').length;

test('no more than 40 formulas are drawn on the screen, and all of them on paper', async () => {
  await render(Markdown, { content: formulas.join(' ') });
  await vi.waitFor(() => expect(drawn()).toBe(MAX_ACTIVE_MATH_RENDERS));

  // The browser sends these events around printing; here they are sent by hand.
  window.dispatchEvent(new Event('beforeprint'));
  await vi.waitFor(() => expect(drawn()).toBe(formulas.length));
  window.dispatchEvent(new Event('afterprint'));
  await vi.waitFor(() => expect(drawn()).toBeLessThanOrEqual(MAX_ACTIVE_MATH_RENDERS));
});

test('a formula that scrolls away leaves a gap of its size, and comes back', async () => {
  // The 80 paragraphs make the page long enough to scroll the formula well out of view.
  const screen = await render(Markdown, {
    content: `Here $\\frac{a}{b} = c$\n\n${'far away\n\n'.repeat(80)}`,
  });
  const formula = screen.getByRole('math').element();
  await vi.waitFor(() => expect(formula.querySelector('.katex-html')).not.toBeNull());
  // Measured while drawn, to compare with the gap that it leaves.
  const { width, height } = formula.getBoundingClientRect();

  window.scrollTo(0, 1000);
  await vi.waitFor(() => expect(formula.querySelector('.katex-html')).toBeNull());
  expect(formula.getBoundingClientRect()).toMatchObject({ width, height });

  window.scrollTo(0, 0);
  await vi.waitFor(() => expect(formula.querySelector('.katex-html')).not.toBeNull());
});
