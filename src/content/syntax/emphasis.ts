import { Tokenizer, type MarkedExtension } from 'marked';
import { scanMath } from '#content/syntax/mathSpans.ts';
import { within } from '#content/syntax/nesting.ts';

/**
 * Which stars mark emphasis. The rules of Markdown count on blanks between words, so `**注意：**这是` and
 * `这叫**《红楼梦》**的` were none to them; and they take those of `2*3*4` and `x**2 + y**2` for marks.
 */
const CJK =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}\u3000-\u303f\uff00-\uffef‘’“”…—]/u;

/** Signs that stand for what is no mark, and for what may touch one. */
const HIDDEN = 'a';
const LETTER = '字';

/** Products and powers: `2*3`, `x**2`, `a*b`. */
const ARITHMETIC = /(?<=[\w)])\*{1,2}(?=\d)|(?<=\d)\*(?=\w)|(?<=\b[a-z])\*(?=[a-z]\b)/gi;

/** The text in which the lexer looks for marks; everything keeps its place. */
export function maskStars(text: string): string {
  if (!text.includes('*')) return text;
  let masked = '';
  if (/[$\\]/.test(text))
    for (const [start, end] of scanMath(text))
      masked += text.slice(masked.length, start) + HIDDEN.repeat(end - start);
  masked += text.slice(masked.length);

  const asLetter = (sign: string) => LETTER.repeat(sign.length);
  return masked
    .replace(ARITHMETIC, (stars) => HIDDEN.repeat(stars.length))
    .replace(/[^\s*](?=\*+([^\s*]))/gu, (sign, next: string) =>
      CJK.test(sign + next) ? asLetter(sign) : sign,
    )
    .replace(/(?<=字\*+)[^\s*]/gu, asLetter);
}

export const emphasis: MarkedExtension['tokenizer'] = {
  emStrong(source, masked, previous = '') {
    const [stars] = /^\**/.exec(source)!;
    if (stars && masked[masked.length - source.length] !== '*') return undefined;
    const next = source.slice(stars.length, stars.length + 2);
    const mayTouch = stars !== '' && CJK.test(previous + next);
    return within(() =>
      Tokenizer.prototype.emStrong.call(this, source, masked, mayTouch ? '' : previous),
    );
  },
};
