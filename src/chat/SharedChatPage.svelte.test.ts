/*
 * Renders the shared chat page in a browser against a faked service answer and checks what the
 * reader gets: a title that tells a missing chat from one that can't be opened, and a copied link
 * that starts with the web origin. Vitest moves the module mocks above the imports, so the page
 * already loads with the replaced origin, clipboard and navigation.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-svelte';
import { fakeService } from '#api/fakeService.ts';
import SharedChatPage from '#chat/SharedChatPage.svelte';
import { copyToClipboard } from '#components/common/clipboard.ts';

// The module's other exports stay real; only the origin is fixed, to a value the test's own
// address can't produce by chance.
vi.mock('#api/origin.ts', async (original) => ({
  ...(await original<object>()),
  PUBLIC_WEB_ORIGIN: 'https://school.example',
}));
vi.mock('#components/common/clipboard.ts', { spy: true });
vi.mock('$app/navigation', () => ({ goto: vi.fn() }));
vi.mock('$app/state', () => ({ page: { url: new URL('http://tarnis.test/s/x') } }));
afterEach(() => vi.unstubAllGlobals());

// Only the 404 has a title of its own; a rejected request and a 503 share the other.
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

test('the copied link leads to the web, also from inside the app', async () => {
  vi.mocked(copyToClipboard).mockResolvedValue(true);
  const messages = { q: { id: 'q', role: 'user', content: 'Why does it rain?' } };
  const chat = { title: 'Rain', history: { messages, currentId: 'q' } };
  fakeService(Response.json({ id: 'x', chat, updated_at: 1 }));
  const screen = await render(SharedChatPage, { shareId: 'x' });
  await screen.getByRole('button', { name: 'Copy Link' }).click();
  expect(copyToClipboard).toHaveBeenCalledWith(`https://school.example${location.pathname}`);
});
