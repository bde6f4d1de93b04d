import { expect, test } from 'vitest';
import { citedGroup, groupCitations, relevanceOf, safeEmbedUrl } from '#chat/sources/citations.ts';

const sources = [
  { source: { id: 'a', name: 'Notes' }, document: ['1', '2'], metadata: [null, { page: 2 }] },
  { source: { id: 'b' }, document: ['3'], metadata: [{ source: 'a', name: 'Notes, new' }] },
  { source: {}, document: ['4'], metadata: [{ source: 'https://example.com/x' }] },
  { document: ['5'] },
  null,
  'nonsense',
];

test('count once, with their passages side by side', () => {
  const groups = groupCitations(sources);
  expect(groups.map(({ id, document }) => [id, document.length])).toEqual([
    ['a', 3],
    ['https://example.com/x', 1],
    ['N/A', 1],
  ]);
  expect(groups[0].metadata).toEqual([undefined, { page: 2 }, { source: 'a', name: 'Notes, new' }]);
  expect(groups[1].source.url).toBe('https://example.com/x');
  expect(citedGroup(groups, '2#page')?.id).toBe('https://example.com/x');
  expect([citedGroup(groups, 0), citedGroup(groups, -1), citedGroup(groups, 9)]).toEqual(
    Array(3).fill(undefined),
  );
});

test.each([
  [[], { showPercentage: true, showRelevance: false }],
  [[0.3], { showPercentage: true, showRelevance: false }],
  [[0.3, 0.5], { showPercentage: true, showRelevance: true }],
  [[0.3, 0.5, 7], { showPercentage: false, showRelevance: false }],
  [[4, 5, 7], { showPercentage: false, showRelevance: true }],
])('scores %j show %j', (distances, expected) => {
  const document = distances.map(String);
  expect(relevanceOf(groupCitations([{ document, distances }]))).toEqual(expected);
});

test.each([
  ['/share/1', '/share/1'],
  ['https://example.com/a', 'https://example.com/a'],
  ['//example.com', null],
  ['javascript:alert(1)', null],
  ['https://me:secret@example.com', null],
  [undefined, null],
])('%s may open as %s', (url, expected) => expect(safeEmbedUrl(url)).toBe(expected));
