import { normalizeMarkdownMathText } from '#content/math/mathText.ts';
import { smallFigures } from '#documents/smallFigures.ts';

/** A number, a word, or a letter with its index and power. */
const ONE = String.raw`(?:[\d.]+|\p{Script=Han}+|[A-Za-zΑ-ω](?:\p{Script=Han}+|[₀-₉]+)?)[⁺⁻⁰¹²³⁴-⁹%°]*`;
const isOne = (part: string) => new RegExp(`^√?${ONE}$`, 'u').test(part);
/** What stands right behind a fraction or a root would be read as a part of it. */
const goesOn = (sign = '') => /[\dA-Za-zΑ-ω(√⁰¹²³⁴-⁹^]/.test(sign);

/** Takes the words and indices of a formula out of their braces, from the inside out: fractions read none inside. */
function flatten(tex: string): string {
  const next = tex
    .replaceAll('{}', '')
    .replace(/\\bar\s*(?:\{([a-zA-Z])\}|([a-zA-Z]))/g, '$1$2\u0304')
    .replace(/\\xrightarrow\s*\{([^{}]*)\}/g, ' —$1→ ')
    .replace(
      /(\\[a-zA-Z]+)?\\(?:text|mathrm|mathbf|mathit|operatorname|ce|pu)\s*\{([^{}]*)\}/g,
      (_, command: string | undefined, words: string) => (command ? `${command} ` : '') + words,
    )
    .replace(/([_^])\s*\{([^{}]*)\}/g, (_, sign: string, inside: string) =>
      /^(?:[+-]?\d+|.|\\[a-zA-Z]+|\p{Script=Han}+)$/u.test(inside)
        ? smallFigures(`${sign}{${inside}}`, sign + inside)
        : `${sign}(${inside})`,
    );
  return next === tex ? tex : flatten(next);
}

/** A formula as people write it by hand: F浮, 3/4, 10 N/kg. Brackets stay where they are needed. */
export function writtenFormula(tex: string): string {
  const text = smallFigures(normalizeMarkdownMathText(flatten(tex)))
    .replace(/_(?=\p{Script=Han}|[△∠])/gu, '')
    .replace(/\s*\/\s*/g, '/')
    .replace(/(?<=[Α-ω]) (?=[A-Za-z])|(?<=°) (?=[CF])/g, '');
  const rooted = text.replace(
    new RegExp(String.raw`√\((${ONE})\)(.?)`, 'gu'),
    (found, inside: string, next: string) => (goesOn(next) ? found : `√${inside}${next}`),
  );
  return writeFractions(rooted).replace(/\^\{([^{}]*)\}/g, '^($1)');
}

/** Finds the other bracket of the one at `place`. */
function partnerOf(text: string, place: number) {
  const step = text[place] === '(' ? 1 : -1;
  for (let at = place, depth = 0; at >= 0 && at < text.length; at += step) {
    if (text[at] === '(') depth += step;
    if (text[at] === ')') depth -= step;
    if (!depth) return at;
  }
  return -1;
}

/** `(a)/(b)` as a/b. */
function writeFractions(text: string): string {
  for (let place = text.indexOf(')/('); place >= 0; place = text.indexOf(')/(', place)) {
    const [from, to] = [partnerOf(text, place), partnerOf(text, place + 2)];
    if (from < 0 || to < 0) return text;
    const above = text.slice(from + 1, place);
    const below = writeFractions(text.slice(place + 3, to));
    const before = text[from - 1] ?? '';
    const isMixed = /\d/.test(before) && /^\d+$/.test(above + below);
    // What stands in front of the brackets may be a function, f(x), or a factor.
    const needsAbove = !isOne(above) || /[\p{L}√)]/u.test(before);
    const fraction = `${needsAbove ? `(${above})` : above}/${isOne(below) ? below : `(${below})`}`;
    const written =
      goesOn(text[to + 1]) && !/[\p{L}\d√)]/u.test(before)
        ? `(${fraction})`
        : `${isMixed ? ' ' : ''}${fraction}`;
    text = text.slice(0, from) + written + text.slice(to + 1);
    place = from + written.length;
  }
  return text;
}
