/*
 * Renders the layout around a one-line page and checks what a visitor, a waiting account, a user
 * and an admin get from it. The route, the navigation and fetch are stubs, so a test reads the
 * outcome from the screen, the stores, the goto mock and the list of requested paths. The stores
 * outlive a single test, which is why some are reset before each one and enter sets the user anew.
 */
import { createRawSnippet } from 'svelte';
import { get } from 'svelte/store';
import { beforeEach, expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-svelte';
import { beforeNavigate, goto } from '$app/navigation';
import type { SessionUser } from '#api/session.ts';
import AppGroupLayout from '#app/layouts/AppGroupLayout.svelte';
import { stayHere } from '#app/stayHere.ts';
import { showSidebar, temporaryChatEnabled, user } from '#app/stores.ts';
import { chatQuestion } from '#conversations/chatQuestions.ts';

/**
 * vi.mock calls are moved above the imports, so an object that a mock factory hands out has to be
 * hoisted with them.
 */
const page = vi.hoisted(() => ({
  url: new URL('https://tarnis.test/'),
  route: { id: '/(app)' },
  params: {},
  data: {},
}));
vi.mock('$app/state', () => ({ navigating: {}, page }));
vi.mock('$app/navigation', () => ({
  afterNavigate() {},
  beforeNavigate: vi.fn(),
  goto: vi.fn(),
  preloadCode: async () => {},
}));

const asked: string[] = [];

/**
 * Address and user are set before the layout is rendered, so its first pass already sees the right
 * person. Null stands for a visitor.
 */
async function enter(path: string, person: object | null) {
  page.url = new URL(path, 'https://tarnis.test');
  user.set(person as SessionUser);
  const children = createRawSnippet(() => ({ render: () => '<p>The page</p>' }));
  return render(AppGroupLayout, { children });
}

beforeEach(() => {
  asked.length = 0;
  // Each request succeeds with an empty object, and only its path is kept, without host or query.
  vi.stubGlobal('fetch', async (url: string) => {
    asked.push(new URL(url, location.href).pathname);
    return Response.json({});
  });
  showSidebar.set(false);
  temporaryChatEnabled.set(false);
});

/**
 * The event is dispatched synchronously, so the store can be read on the next line.
 */
const toggleSidebar = () =>
  document.dispatchEvent(new KeyboardEvent('keydown', { key: 's', ctrlKey: true, shiftKey: true }));

test('a visitor is sent to the sign-in page, and back from there', async () => {
  const screen = await enter('/dialogue/abc?x=1', null);
  expect(goto).toHaveBeenCalledWith('/access?redirect=%2Fdialogue%2Fabc%3Fx%3D1', {
    replace: true,
  });
  await expect.element(screen.getByText('The page')).not.toBeInTheDocument();
});

test('an account that waits for its activation gets nothing of the workspace', async () => {
  const screen = await enter('/', { id: 'u1', role: 'pending' });
  await expect.element(screen.getByRole('status')).toBeVisible();
  toggleSidebar();
  expect(get(showSidebar)).toBe(false);
  expect(screen.container.querySelector('main, header')).toBeNull();
  // Other requests may go out; only those for settings must be missing.
  expect(asked.filter((path) => path.includes('settings'))).toEqual([]);
});

test('a signed-in person finds the page, its frame and the shortcuts', async () => {
  const screen = await enter('/knowledge', { id: 'u1', role: 'user' });
  await expect.element(screen.getByText('The page')).toBeVisible();
  toggleSidebar();
  expect(get(showSidebar)).toBe(true);
  expect(asked).toContain('/tarnis/platform/v2/people/user/settings');
});

// A missing private_sessions counts as allowed, and only an explicit false blocks the link's wish,
// though not for an admin. force_private_sessions wins over that false for a user, but does not
// bind an admin.
test.each([
  ['/?temporary-chat=true', { private_sessions: false }, 'user', false],
  ['/?temporary-chat=true', {}, 'user', true],
  ['/?temporary-chat=true', { private_sessions: false }, 'admin', true],
  ['/', { force_private_sessions: true, private_sessions: false }, 'user', true],
  ['/', { force_private_sessions: true }, 'admin', false],
])(
  'at %s with %j a chat of the %s is temporary: %s',
  async (path, conversation, role, expected) => {
    await enter(path, { id: 'u1', role, access: { conversation } });
    expect(get(temporaryChatEnabled)).toBe(expected);
  },
);

test('Back no longer waits for a dialog that is still loading, unless it has closed another', async () => {
  // The mock still holds callbacks registered by layouts of earlier tests; without clearing,
  // goBack would call those too.
  vi.mocked(beforeNavigate).mockClear();
  await enter('/', { id: 'u1', role: 'user' });
  // Plays a Back step by calling each registered callback with the same navigation object. With
  // closes set, stayHere has seen that object first, as if another dialog had used up this step.
  const goBack = (closes = false) => {
    const navigation = { type: 'popstate', cancel() {}, complete: Promise.resolve() };
    if (closes) stayHere(navigation);
    for (const [callback] of vi.mocked(beforeNavigate).mock.calls) callback(navigation as never);
  };
  // No dialog is rendered in this test, so the open question stands for one whose code is still
  // loading. The first Back leaves it alone, the second withdraws it.
  chatQuestion.set({ about: 'delete', id: 'a', title: 'Buoyancy' });
  goBack(true);
  expect(get(chatQuestion)).not.toBeNull();
  goBack();
  expect(get(chatQuestion)).toBeNull();
});
