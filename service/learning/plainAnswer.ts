import { normalizeMarkdownMathText } from '#content/math/mathText.ts';

/** Formulas are short. What is longer was written in words. */
const LONGEST_FORMULA = 300;

const POWERS = '⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻';
const SIGNS: [RegExp, string | ((whole: string) => string)][] = [
  [
    /[⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻]+/g,
    (power) => `^${[...power].map((sign) => '0123456789+-'[POWERS.indexOf(sign)]).join('')}`,
  ],
  [/ ?[①-⑨] ?/g, ';'],
  [/[−–—－]/g, '-'],
  [/[×·⋅∙✕]/g, '*'],
  [/÷/g, '/'],
  [/>=/g, '≥'],
  [/<=/g, '≤'],
  [/[“”„]/g, '"'],
  [/[‘’`´]/g, "'"],
  [/。/g, '.'],
];

/**
 * An answer as it is read, whichever way it was typed: formulas as a line of text, full-width signs as half-width
 * ones, no blanks beside signs. Case, brackets and punctuation inside it stay: they may be what was asked for.
 */
export function plainAnswer(text: string) {
  let plain = text
    .replaceAll(/\s+/g, ' ')
    .replaceAll(/\$\$?([^$]{1,300})\$\$?/g, (_, tex: string) => normalizeMarkdownMathText(tex));
  if (plain.length <= LONGEST_FORMULA && /\\[a-z(,; ]/i.test(plain))
    plain = normalizeMarkdownMathText(plain);
  for (const [sign, other] of SIGNS) plain = plain.replaceAll(sign, other as string);
  return plain
    .normalize('NFKC')
    .replaceAll('⁄', '/')
    .replaceAll(/_\{?([^{}\s]*)\}?/g, '$1')
    .replaceAll('{', '(')
    .replaceAll('}', ')')
    .replaceAll(/\^\(([-+]?\w+)\)/g, '^$1')
    .replaceAll(/ ?([-+*/^=<>≤≥,;:]) ?/g, '$1')
    .replaceAll(/^[\s;"']+|(?<![\s.,;"'])[\s.,;"']+$/g, '');
}
