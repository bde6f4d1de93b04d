/*
 * Holds the browser's decoder against the table of `entities`, with the odd cases in which the two
 * could differ.
 */
import { decodeHTMLStrict } from 'entities/decode';
import { expect, test } from 'vitest';
import { decodeReferences } from '#content/characterReferences.ts';

test.each([
  'x &lt; y &amp;&amp; y &gt; z; &nbsp;&ensp;.',
  '&alpha;&Alpha;&hearts;&semi;&NotEqualTilde;&fjlig;',
  '&#8364;&#x20ac;&#X20AC;&#128;&#0;&#55357;&#99999999;&#10;&#13;&#32;',
  '/a?x=1&region=cn&notit;&copy&copy;&unknown;&#;&#x;&;&LT;&Lt;',
])('a browser reads references like the table of the service: %s', (text) => {
  // Were both the same function, the next line would compare it with itself and prove nothing.
  expect(decodeReferences).not.toBe(decodeHTMLStrict);
  expect(decodeReferences(text)).toBe(decodeHTMLStrict(text));
});
