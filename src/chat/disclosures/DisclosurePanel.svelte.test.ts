/*
 * Drives the panel through its three uses: a plain header that unfolds its content, a line of
 * reasoning with its duration, and a tool call with arguments and result. Which one appears
 * depends on the `type` within the attributes; the slots serve the plain one.
 */
import { createRawSnippet } from 'svelte';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-svelte';
import DisclosurePanel from '#chat/disclosures/DisclosurePanel.svelte';

/**
 * Raw snippets let the slots be filled from a test without a wrapper component.
 */
const text = (words: string) => createRawSnippet(() => ({ render: () => `<p>${words}</p>` }));
const slots = { children: text('Notes'), content: text('All of them') };

test('unfolds by pointer and by key, and tells its state', async () => {
  const changes: boolean[] = [];
  const screen = await render(DisclosurePanel, {
    ...slots,
    onChange: (open) => changes.push(open),
  });
  const header = screen.getByRole('button', { name: 'Notes' });
  await header.click();
  await expect.element(screen.getByText('All of them')).toBeVisible();
  // The click before has left the focus on the header, so the space key reaches it.
  await userEvent.keyboard(' ');
  await expect.element(screen.getByText('All of them')).not.toBeInTheDocument();
  // The first `false` precedes both actions: the panel also reports the state it starts in.
  expect(changes).toEqual([false, true, false]);
});

test('a disabled panel stays as it is', async () => {
  const screen = await render(DisclosurePanel, { ...slots, disabled: true });
  // The event goes straight to the element, past the checks that a locator's click makes first.
  screen.getByRole('button', { name: 'Notes' }).element().dispatchEvent(new MouseEvent('click'));
  await expect.element(screen.getByText('All of them')).not.toBeInTheDocument();
});

// Units are rounded: 90 seconds are 1.5 minutes and read as 2 min, 5400 are 1.5 hours and read as
// 2 h. An empty duration reads as still thinking, even though `done` is true.
test.each([
  ['0.4', 'Thought for less than a second'],
  ['59', 'Thought for 59 seconds'],
  ['90', 'Thought for 2 min'],
  ['5400', 'Thought for 2 h'],
  ['', 'Thinking...'],
])('reasoning of %s seconds reads "%s"', async (duration, label) => {
  const attributes = { type: 'reasoning', done: 'true', duration };
  const screen = await render(DisclosurePanel, { title: 'Reasoning', attributes });
  await expect.element(screen.getByText(label, { exact: true })).toBeVisible();
});

test('a tool call shows what it was asked and what came back', async () => {
  const attributes = {
    type: 'tool_calls',
    id: 'c1',
    name: 'weather',
    done: 'true',
    arguments: '{&quot;city&quot;:&quot;Oslo&quot;}',
    result: '"cold"',
  };
  const screen = await render(DisclosurePanel, { attributes, open: true });
  await expect.element(screen.getByText(/View Result from/)).toBeVisible();
  // The escaped quotes have been decoded and the record indented; the result follows directly
  // behind its closing brace.
  await expect.element(screen.getByText(/"city": "Oslo"\s*\}\s*"cold"/).first()).toBeVisible();
});
