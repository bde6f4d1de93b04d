import { expect, test } from 'vitest';
import { formatByteSize, scanTemplateWords } from '#base/text.ts';
import { isOlderVersion } from '#base/version.ts';

test.each([
  [undefined, 'Unknown size'],
  [-1, 'Invalid size'],
  [0, '0 B'],
  [1023, '1023.0 B'],
  [1536, '1.5 KB'],
  [1024 ** 5, '1024.0 TB'],
])('%j bytes are %s', (bytes, text) => {
  expect(formatByteSize(bytes)).toBe(text);
});

test('placeholders are found with their places', () => {
  expect(scanTemplateWords('Hi {{ name }}, {{}} {{age}}')).toEqual([
    { word: 'name', startIndex: 3, endIndex: 12 },
    { word: 'age', startIndex: 20, endIndex: 26 },
  ]);
});

test.each([
  ['2.10', '2.9', true],
  ['2.9', '2.10', false],
  ['2.0.0', '2.0', true],
  ['2.0', '0.0.0', false],
])('against %s, %s is older: %s', (reference, candidate, older) => {
  expect(isOlderVersion(reference, candidate)).toBe(older);
});
