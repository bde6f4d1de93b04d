/*
 * Runs the formula view in a browser and checks when formulas are drawn, that they keep their
 * room, and how they sit in a line. Drawing comes late, so the tests wait through eventually
 * before they measure. They share one window and one body: the test that scrolls and the one that
 * narrows the body put things back at their end.
 */
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-svelte';
import Markdown from '#content/Markdown.svelte';

const formulas = Array.from({ length: 70 }, (_, at) => `$x_{${at}}$`);
/** Drawing waits for idle moments, which a busy machine has few of. */
const eventually = (check: () => void) => vi.waitFor(check, { timeout: 10_000 });
/**
 * It counts in the whole document, so the exact numbers hold only while a single view is mounted.
 */
const drawn = () => document.querySelectorAll('[role=math] .katex').length;

test('all formulas in the window are drawn, however many, and on paper those below as well', async () => {
  // Eighty paragraphs push the last formula far below the window: 70 are drawn at first, 71 for
  // paper, then 70 again.
  const content = `${formulas.join(' ')}\n\n${'far away\n\n'.repeat(80)}Here $x^2$`;
  await render(Markdown, { content });
  await eventually(() => expect(drawn()).toBe(formulas.length));

  window.dispatchEvent(new Event('beforeprint'));
  await eventually(() => expect(drawn()).toBe(formulas.length + 1));
  window.dispatchEvent(new Event('afterprint'));
  await eventually(() => expect(drawn()).toBe(formulas.length));
});

test('a formula that scrolls away leaves a gap of its size, and comes back', async () => {
  const screen = await render(Markdown, {
    content: `Here $\\frac{a}{b} = c$\n\n${'far away\n\n'.repeat(80)}`,
  });
  const formula = screen.getByRole('math').element();
  await eventually(() => expect(formula.querySelector('.katex-html')).not.toBeNull());
  const { width, height } = formula.getBoundingClientRect();

  window.scrollTo(0, 1000);
  await eventually(() => expect(formula.querySelector('.katex-html')).toBeNull());
  // Measured while the drawing is gone, so the element itself has to hold the room.
  expect(formula.getBoundingClientRect()).toMatchObject({ width, height });

  window.scrollTo(0, 0);
  await eventually(() => expect(formula.querySelector('.katex-html')).not.toBeNull());
});

test('a formula wider than its column scrolls in itself, and the page does not', async () => {
  document.body.style.width = '160px';
  const screen = await render(Markdown, { content: `So $\\sqrt{${'a + '.repeat(12)}b}$ is` });
  const formula = screen.getByRole('math').element();
  await eventually(() => expect(formula.scrollWidth).toBeGreaterThan(formula.clientWidth));
  expect(formula.clientWidth).toBeLessThanOrEqual(160);
  document.body.style.width = '';
});

const HEAVY = String.raw`\frac{a}{b} + \sum_{i=1}^{n} x_i = \lim_{n\to\infty} y_n`;
test.each([`So $$x = 1$$。`, `$$\nx = 1\n$$。Then`, `So \\[x = 1\\]。`, `So $${HEAVY}$。Then`])(
  'the full stop stands beside a formula that has a line of its own: %s',
  async (content) => {
    const screen = await render(Markdown, { content });
    const formula = screen.getByRole('math').element();
    // HEAVY stands between single dollar signs and must still come out as a display formula.
    await eventually(() => expect(formula.querySelector('.katex-display')).not.toBeNull());

    const texts = document.createTreeWalker(screen.container, NodeFilter.SHOW_TEXT);
    // Stops at the text that begins with the full stop. It may go on, as in "。Then", so the range
    // takes one character.
    while (texts.nextNode()) if (texts.currentNode.nodeValue!.startsWith('。')) break;
    const sign = new Range();
    sign.setStart(texts.currentNode, 0);
    sign.setEnd(texts.currentNode, 1);
    const [beside, { top, bottom, right }] = [sign, formula].map((it) =>
      it.getBoundingClientRect(),
    );
    expect(beside.left).toBeGreaterThanOrEqual(right);
    expect((beside.top + beside.bottom) / 2).toBeGreaterThan(top);
    expect((beside.top + beside.bottom) / 2).toBeLessThan(bottom);
  },
);
