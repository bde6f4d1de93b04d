/*
 * Checks how the texts of a tool call are unwrapped, fenced and searched for pictures.
 */
import { expect, test } from 'vitest';
import { prettyJson, toolCallMarkdown, toolCallPictures } from '#chat/disclosures/toolCall.ts';

test('a tool call shows its wrapped JSON whole, whatever it holds', () => {
  // Encoded twice, so it takes two rounds of parsing to reach the record.
  const twice = JSON.stringify(JSON.stringify({ code: '```js' }));
  expect(prettyJson(twice)).toBe('{\n  "code": "```js"\n}');
  expect(prettyJson('plain')).toBe('"plain"');
  // The longest run of backticks inside is three, so the fence needs four.
  expect(toolCallMarkdown([prettyJson(twice)])).toBe(
    '> ````json\n> {\n>   "code": "```js"\n> }\n> ````',
  );
  const files = [
    'data:image/png;base64,A',
    'https://x',
    { type: 'image', url: '/a' },
    { url: '/b' },
  ];
  expect(toolCallPictures(JSON.stringify(files))).toEqual([
    'data:image/png;base64,A',
    null,
    '/a',
    null,
  ]);
});
