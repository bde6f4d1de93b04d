/*
 * Checks the sentences made from notice titles and the paths that notices lead to, with a fixed
 * `location` so that the origin is known.
 */
import { expect, it, vi } from 'vitest';
import { pathOf } from '#notifications/noticeList.svelte.ts';
import { describeNotificationTitle } from '#notifications/sources.ts';

vi.stubGlobal('location', new URL('https://tarnis.test/'));

/**
 * Stands in for the translator: the key itself is the text, with its placeholders filled in.
 */
const t = (key: string, values: Record<string, unknown> = {}) =>
  key.replace(/{{(\w+)}}/g, (_, name) => String(values[name]));

it.each([
  ['@like', 'Someone liked your moment'],
  [' @LIKE:： 林晓 ', '林晓 liked your moment'],
  ['@comment Emma Zhao', 'Emma Zhao commented on your moment'],
  ['@likely story', '@likely story'],
  [' 期末安排 ', '期末安排'],
  [undefined, ''],
])('the title “%s” reads “%s”', (title, text) => {
  expect(describeNotificationTitle(title, t)).toBe(text);
});

it.each([
  ['/exam?id=7', '/exam?id=7'],
  ['/teaching-notifications', '/notifications-center?tab=teaching'],
  ['https://elsewhere.example/exam', ''],
  ['//elsewhere.example', ''],
  ['javascript:alert(1)', ''],
  [undefined, ''],
])('a notice with the address “%s” leads to “%s”', (target, path) => {
  expect(pathOf({ target })).toBe(path);
});
