/*
 * Renders fenced code through the whole Markdown component in a real browser and looks at what the
 * reader gets: a drawing, or a reason why there is none. Drawing takes time, so each test first
 * waits for a visible text and only then looks into the container.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-svelte';
import Markdown from '#content/Markdown.svelte';

const fence = (language: string, code: string) => `\`\`\`${language}\n${code}\n\`\`\``;
const chart = { mark: 'bar', data: { values: [{ a: 1 }] }, encoding: { y: { field: 'a' } } };

test.each([
  ['a diagram', fence('Mermaid', 'flowchart LR\n  Read --> Solve'), 'Solve'],
  ['a chart', fence('vega-lite', JSON.stringify(chart)), 'a'],
])('%s is drawn', async (_, content, label) => {
  const screen = await render(Markdown, { content });
  await expect.element(screen.getByText(label, { exact: true }).first()).toBeVisible();
  // Needed besides the label, which could also be visible in the code itself.
  expect(screen.container.querySelector('svg')).not.toBeNull();
});

test('what cannot be drawn shows the reason above its code', async () => {
  const screen = await render(Markdown, {
    content: fence('mermaid', 'flowchart LR\n  A --> --> B'),
  });
  // The second arrow has no node before it, so the parser fails; the source must stay readable all
  // the same.
  await expect.element(screen.getByText(/Failed to render diagram: Error/)).toBeVisible();
  await expect.element(screen.getByText(/flowchart LR/)).toBeVisible();
});

test('a chart without end leaves the page alone, and is given up', async () => {
  // Five billion rows keep the worker too busy to send its signs of life, so the page has to end
  // it.
  const endless = { transform: [{ type: 'sequence', start: 0, stop: 5e9 }] };
  const content = fence('vega', JSON.stringify({ data: [{ name: 'a', ...endless }] }));
  const screen = await render(Markdown, { content });
  await expect.element(screen.getByText(/It takes too long to compute/)).toBeVisible();
});

test('a link in a diagram leaves the chat open', async () => {
  const content = fence(
    'mermaid',
    'flowchart LR\n  Read --> Solve\n  click Read "https://example.com"',
  );
  const screen = await render(Markdown, { content });
  await expect.element(screen.getByText('Read')).toBeVisible();
  expect(screen.container.querySelector('svg a')!.getAttribute('target')).toBe('_blank');
});
