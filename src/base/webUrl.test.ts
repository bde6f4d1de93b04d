import { expect, test } from 'vitest';
import {
  safeWebUrl,
  sanitizeMarkdownIframeUrl,
  sanitizeMarkdownImageUrl,
  sanitizeMarkdownLinkUrl,
  sanitizeMarkdownMediaUrl,
} from '#base/webUrl.ts';

const RESOURCE = '/tarnis/platform/v2/resources/1/content';

/** Allowed as link, picture, film or sound, frame. */
test.each([
  ['https://example.com/a', true, true, true, false],
  [RESOURCE, true, true, true, true],
  ['/tarnis/platform/v2/resources/../../../settings', true, false, false, false],
  ['/tarnis/platform/v2/resources/%2e%2e/people', true, false, false, false],
  ['#part', true, false, false, false],
  ['mailto:a@b.c', true, false, false, false],
  ['./notes', true, false, false, false],
  ['/static/a.png', true, true, false, false],
  ['/static/../tarnis/a', true, false, false, false],
  ['data:image/png;base64,AAAA', false, true, false, false],
  ['data:image/svg+xml;base64,AAAA', false, false, false, false],
  ['blob:https://example.com/1', false, false, true, false],
  ['//example.com', false, false, false, false],
  ['https://me:secret@example.com', false, false, false, false],
  ['https:\\\\example.com', false, true, true, false],
  ['java\nscript:alert(1)', false, false, false, false],
  [' JavaScript:alert(1)', false, false, false, false],
  ['', false, false, false, false],
])('%j', (url, ...allowed) => {
  const rules = [
    sanitizeMarkdownLinkUrl,
    sanitizeMarkdownImageUrl,
    sanitizeMarkdownMediaUrl,
    sanitizeMarkdownIframeUrl,
  ];
  expect(rules.map((rule) => rule(url) !== null)).toEqual(allowed);
});

test('an address of the web comes in its normal form', () => {
  expect(safeWebUrl(' HTTPS://Example.com ')).toBe('https://example.com/');
  expect(safeWebUrl('/dialogue/1')).toBeNull();
});
