/*
 * Checks the rules for paths against tables of examples, with the router's lookup replaced by a
 * short list of routes.
 */
import { expect, test, vi } from 'vitest';
import { isChatRoute, isPublicPath, needsModels, pageKey } from '#app/layouts/paths.ts';

const ROUTES = ['/(app)', '/(app)/exam', '/community', '/share/dialogue/c1'];
vi.mock('$app/paths', () => ({
  match: async (path: string) => {
    // The group's folder is no part of an address: '/(app)/exam' answers to '/exam', and '/(app)'
    // alone to '/'.
    const id = ROUTES.find((route) => (route.replace('/(app)', '') || '/') === path);
    return id ? { id } : null;
  },
}));

// An unknown path is judged by its nearest known ancestor: '/community/no/such/page' climbs to
// '/community', while '/share/dialogue' runs out at the top and is not public.
test.each([
  ['/community', true],
  ['/community/no/such/page', true],
  ['/communityx', false],
  ['/share/dialogue/c1', true],
  ['/share/dialogue', false],
  ['/', false],
  ['/exam', false],
])('%s is public: %s', async (path, expected) => {
  expect(await isPublicPath(path)).toBe(expected);
});

test.each([
  ['/', true, true],
  ['/dialogue/c1', true, true],
  ['/dialogue/', false, false],
  ['/studio/models/edit', false, true],
  ['/knowledge', false, false],
])('%s shows a chat: %s, needs models: %s', (path, chat, models) => {
  expect([isChatRoute(path), needsModels(path)]).toEqual([chat, models]);
});

// Parameters whose names end in id are filled in, others drop out.
test.each([
  ['/(app)/settings/[tab]', '/(app)/settings'],
  ['/(app)/studio/[...path]', '/(app)/studio'],
  ['/(app)/classroom/[id]/students', '/(app)/classroom/7/students'],
  ['/community/profile/[userId]', '/community/profile/u1'],
])('%s is one page as long as %s stays', (route, key) => {
  expect(pageKey(route, { id: '7', userId: 'u1', tab: 'general', path: 'a/b' })).toBe(key);
});
