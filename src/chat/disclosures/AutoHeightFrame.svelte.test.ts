/*
 * Mounts the frame component in a browser and checks which messages may set its height and what a
 * document given as text may do to the host page. Each document carries a script that acts by
 * itself.
 */
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-svelte';
import AutoHeightFrame from '#chat/disclosures/AutoHeightFrame.svelte';

const says = (message: object) =>
  `<script>parent.postMessage(${JSON.stringify(message)}, '*')</script>`;

test('a frame takes its height from its own page alone', async () => {
  const message = { type: 'iframe:height', height: 321 };
  const screen = await render(AutoHeightFrame, { src: `<p>Hi</p>${says(message)}`, title: 'Page' });
  const frame = screen.getByTitle('Page').element() as HTMLIFrameElement;
  await vi.waitFor(() => expect(frame.style.height).toBe('321px'));

  // Comes from the test's own window instead of the frame, so 321px has to stay.
  window.postMessage({ type: 'iframe:height', height: 9 }, '*');
  // Messages arrive asynchronously; without the wait the next check would pass before a wrongly
  // heeded one could act.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(frame.style.height).toBe('321px');

  // A height belongs to the page that reported it, so a new source starts without one.
  await screen.rerender({ src: '/another-page' });
  expect((screen.getByTitle('Page').element() as HTMLIFrameElement).style.height).toBe('');
});

test('a document of strangers cannot reach our page', async () => {
  const src = `<script>try { parent.document.title = 'owned' } catch {}</script>`;
  const screen = await render(AutoHeightFrame, { src, title: 'Page', allowSameOrigin: true });
  const frame = screen.getByTitle('Page').element() as HTMLIFrameElement;
  // The script has to have run before the title says anything.
  await new Promise((resolve) => frame.addEventListener('load', resolve, { once: true }));
  // The same origin was asked for, but a source that is a document and no address never gets it.
  expect(frame.getAttribute('sandbox')).toBe('allow-scripts allow-downloads');
  expect(document.title).not.toBe('owned');
});
