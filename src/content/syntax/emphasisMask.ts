import { scanMath } from '#content/syntax/mathSpans.ts';

/**
 * Which stars and lines mark emphasis. The rules of Markdown count on blanks between words, so
 * `**注意：**这是` and `这叫**《红楼梦》**的` were none to them; and they take those of `2*3*4`, `x**2 + y**2`
 * and `__init__` for marks.
 */
export const CJK =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}\u3000-\u303f\uff00-\uffef‘’“”…—]/u;

/** Signs that stand for what is no mark, and for what may touch one. */
const HIDDEN = 'a';
const LETTER = '字';

/** Products and powers: `2*3`, `x**2`, `a*b`. */
const ARITHMETIC = /(?<=[\w)])\*{1,2}(?=\d)|(?<=\d)\*(?=\w)|(?<=\b[a-z])\*(?=[a-z]\b)/gi;

/** Names that Python gives. */
const SPECIAL_NAME =
  /__(?:init|main|name|str|repr|len|call|dict|class|doc|file|all|new|del|eq|lt|add|sub|mul|iter|next|enter|exit|getitem|setitem)__/g;

/** The text in which marks are looked for; everything keeps its place. */
export function maskEmphasis(text: string): string {
  if (!/[*_]/.test(text)) return text;
  let masked = '';
  if (/[$\\]/.test(text))
    for (const [start, end] of scanMath(text))
      masked += text.slice(masked.length, start) + HIDDEN.repeat(end - start);
  masked += text.slice(masked.length);

  const hide = (signs: string) => HIDDEN.repeat(signs.length);
  const asLetter = (sign: string) => LETTER.repeat(sign.length);
  return masked
    .replace(ARITHMETIC, hide)
    .replace(SPECIAL_NAME, hide)
    .replace(/[^\s*](?=\*+([^\s*]))/gu, (sign, next: string) =>
      CJK.test(sign + next) ? asLetter(sign) : sign,
    )
    .replace(/(?<=字\*+)[^\s*]/gu, asLetter);
}
