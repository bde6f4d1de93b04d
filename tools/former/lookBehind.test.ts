/*
 * Runs each pattern natively and through LookBehindRegExp over the same text, and expects the same
 * replacements, pieces and test result. The native side needs an engine that can look behind.
 */
import { expect, test } from 'vitest';
import { LookBehindRegExp } from './lookBehind.ts';

test.each([
  [/(?<=[△∠]) /g, '△ ABC 和 ∠ A 相等'],
  [
    /(?<=[\w)])\*{1,2}(?=\d)|(?<=\d)\*(?=\w)|(?<=\b[a-z])\*(?=[a-z]\b)/gi,
    '2*3, a*b, *x*, (a)**2, **so**',
  ],
  [/(?<=[.!?])\s+|\n/, 'One. Two!\nThree? Four'],
  [/(?<=^[^\S\n]*)(?=.*\\[a-z])\S.*/gim, 'text\n  \\frac{1}{2} x\nmore'],
  [/(?<!\\)((?:\\\\)*)%/g, '5% and \\% and \\\\%'],
  [/(?<![^\S\n])[^\S\n]+$/gm, 'a  \nb \n'],
  [/(?<!`)``(?!`)/, '```a`` b'],
  [/(?<=a)b|(?<sign>c)/g, 'abcb'],
])('%s finds the same in %j', (native, text) => {
  const own = new LookBehindRegExp(native.source, native.flags);
  const say = (...found: unknown[]) =>
    `<${found.filter((one) => typeof one !== 'object').slice(0, 1)}>`;
  expect(text.replace(own, say)).toBe(text.replace(native, say));
  // Split makes a sticky copy through the class's own constructor, from its source getter.
  expect(text.split(own).join('¦')).toBe(text.split(native).join('¦'));
  expect(own.test(text)).toBe(native.test(text));
});
