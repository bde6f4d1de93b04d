import { normalizeMarkdownMathText } from '#content/math/mathText.ts';

/** Formulas are short. What is longer was written in words. */
const LONGEST_FORMULA = 300;

const POWERS = '⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻';
const SIGNS: [RegExp, string | ((whole: string) => string)][] = [
  [
    /[⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻]+/g,
    (power) => `^${[...power].map((sign) => '0123456789+-'[POWERS.indexOf(sign)]).join('')}`,
  ],
  // ①增大 ②减小 are two answers, but ①③ is one.
  [/ ?[①-⑳] ?(?![①-⑳\s、,，;；.。和或与]|$)/g, ';'],
  [/(?<=\d ?)[xX](?= ?10(?:\D|$))/g, '*'],
  [/(?<=\d)(?=[¼-¾⅐-⅞])/g, ' '],
  [/[−–—－]/g, '-'],
  [/[×·⋅∙✕]/g, '*'],
  [/÷/g, '/'],
  [/∶/g, ':'],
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
  plain = plain
    .replaceAll(/[^①-⑳]+/g, (part) => part.normalize('NFKC'))
    .replaceAll('⁄', '/')
    .replaceAll(/_(?:\{([^{}]*)\}|([^\s{}_]))/g, '$1$2');
  const isSet = /^\{[^{}]*,[^{}]*\}$/.test(plain);
  return (isSet ? plain : plain.replaceAll('{', '(').replaceAll('}', ')'))
    .replaceAll(/\^\(([-+]?\w+)\)/g, '^$1')
    .replaceAll(/ ?([-+*/^=<>≤≥,;:]) ?/g, '$1')
    .replaceAll(/^[\s;"']+|(?<![\s.,;"'])[\s.,;"']+$/g, '');
}
