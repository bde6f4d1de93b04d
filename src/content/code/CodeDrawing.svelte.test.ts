import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-svelte';
import Markdown from '#content/Markdown.svelte';

const fence = (language: string, code: string) => `\`\`\`${language}\n${code}\n\`\`\``;
const chart = { mark: 'bar', data: { values: [{ a: 1 }] }, encoding: { y: { field: 'a' } } };
const schema = { $schema: 'https://vega.github.io/schema/vega-lite/v6.json' };

test.each([
  ['a diagram', fence('mermaid', 'flowchart LR\n  Read --> Solve'), 'Solve'],
  ['a chart', fence('vega', JSON.stringify({ ...schema, ...chart })), 'a'],
])('%s is drawn', async (_, content, label) => {
  const screen = await render(Markdown, { content });
  await expect.element(screen.getByText(label, { exact: true }).first()).toBeVisible();
  expect(screen.container.querySelector('svg')).not.toBeNull();
});

test('what cannot be drawn shows the reason above its code', async () => {
  const screen = await render(Markdown, {
    content: fence('mermaid', 'flowchart LR\n  A --> --> B'),
  });
  await expect.element(screen.getByText(/Failed to render diagram: Error/)).toBeVisible();
  await expect.element(screen.getByText(/flowchart LR/)).toBeVisible();
});

test('a chart loads only what is open to everyone', async () => {
  const load = vi.spyOn(window, 'fetch').mockResolvedValue(Response.json([{ a: 7 }]));
  const data = { url: '/private.json' };
  const content = fence('vega-lite', JSON.stringify({ ...schema, ...chart, data }));
  const screen = await render(Markdown, { content });
  await expect.element(screen.getByText('7', { exact: true })).toBeVisible();
  expect(load).toHaveBeenCalledWith(
    '/private.json',
    expect.objectContaining({ credentials: 'omit' }),
  );
  load.mockRestore();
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
