import { expect, test } from 'vitest';
import { isChatRoute, isPublicPath, needsModels } from '#app/layouts/paths.ts';
import { routeTitleFor } from '#app/layouts/routeTitles.ts';

test.each([
  ['/access', true],
  ['/community/', true],
  ['/community/profile/u1', true],
  ['/communityx', false],
  ['/share/dialogue/c1', true],
  ['/share/dialogue', false],
  ['/publish/privacy', true],
  ['/', false],
  ['/notifications-center', false],
])('%s is public: %s', (path, expected) => {
  expect(isPublicPath(path)).toBe(expected);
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

test.each([
  ['/project/7', 'Project'],
  ['/projects', 'Projects'],
  ['/teaching-notifications', 'Teaching'],
  ['/dialogue/c1', null],
])('the toolbar calls %s %s', (path, title) => {
  expect(routeTitleFor(path)).toBe(title);
});
