import { expect, test } from 'vitest';
import { statusLineKind, statusText } from '#chat/response/statusLines.ts';
import {
  passagesOf,
  relevancePercent,
  sourceContentUrl,
  type CitedSource,
} from '#chat/sources/citedSource.ts';
import type { StatusEntry } from '#chat/types.ts';

const t = (key: string, values: object = {}) => [key, ...Object.values(values)].join(' | ');
const web: StatusEntry = { action: 'web_search', description: 'Searched {{count}} sites' };

test.each<[StatusEntry, string, string]>([
  [{ ...web, urls: [], items: [{}, {}] }, 'success', 'Searched {{count}} sites | 0'],
  [{ ...web, items: [{}, {}] }, 'success', 'Searched {{count}} sites | 2'],
  [{ action: 'queries_generated', queries: [' '], description: '**Plan**' }, 'success', 'Plan'],
  [{ action: 'sources_retrieved', count: 0 }, 'warning', 'No sources found'],
  [{ action: 'sources_retrieved', count: 0, done: false }, 'processing', 'No sources found'],
  [{ description: 'Fetch FAILED', done: true }, 'error', 'Fetch FAILED'],
  [{ description: 'Delete', done: true }, 'success', 'Delete'],
])('a step %j is %s and says %s', (status, kind, text) => {
  expect(statusLineKind(status)).toBe(kind);
  expect(statusText(status, t)).toBe(text);
});

const cited = (fields: Partial<CitedSource>): CitedSource => ({
  source: { url: 'https://a.b/c' },
  document: ['Hello, world again!'],
  metadata: [],
  distances: [],
  ...fields,
});

test.each<[string, Partial<CitedSource>, string | null]>([
  ['a page on the web', {}, 'https://a.b/c#:~:text=Hello,again'],
  ['one word', { document: ['https://x.y Done.'] }, 'https://a.b/c#:~:text=Done'],
  ['Chinese', { document: ['你好，世界'] }, 'https://a.b/c'],
  [
    'a page of a file',
    { metadata: [{ file_id: '../f', page: 0 }], document: ['a b'] },
    '/tarnis/platform/v2/resources/..%2Ff/content#page=1#:~:text=a,b',
  ],
  ['an unsafe address', { source: { url: 'https://me:word@a.b/' } }, null],
])('a passage from %s opens where it stands', (_, fields, expected) => {
  const address = sourceContentUrl(passagesOf(cited(fields))[0]);
  expect(address?.replace(/^.*(?=\/tarnis)/, '') ?? null).toBe(expected);
});

test('the best passage comes first, where all can be compared', () => {
  const texts = (distances: unknown[]) =>
    passagesOf(cited({ document: ['a', 'b', 'c'], distances })).map(({ text }) => text);
  expect(texts([0.2, 0.9, 0.5])).toEqual(['b', 'c', 'a']);
  expect(texts([0.2, undefined, 0.5])).toEqual(['a', 'b', 'c']);
  expect([0.87654, 0.005, 1.3, -1, 'x'].map(relevancePercent)).toEqual([87.65, 0.5, 100, 0, null]);
});
