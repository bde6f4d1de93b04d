import { afterEach, expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-svelte';
import { fakeService } from '#api/fakeService.ts';
import SharedChatPage from '#chat/SharedChatPage.svelte';

vi.mock('$app/navigation', () => ({ goto: vi.fn() }));
vi.mock('$app/state', () => ({ page: { url: new URL('http://tarnis.test/s/x') } }));
afterEach(() => vi.unstubAllGlobals());

test.each([
  ['is gone', Response.json({}, { status: 404 }), 'Share link expired or not found'],
  ['can not be reached', new TypeError('Failed to fetch'), 'This chat could not be opened'],
  [
    'comes with the service down',
    new Response('', { status: 503 }),
    'This chat could not be opened',
  ],
])('a shared chat that %s says so', async (_, answer, title) => {
  fakeService(answer);
  const screen = await render(SharedChatPage, { shareId: 'x' });
  await expect.element(screen.getByText(title)).toBeVisible();
});
