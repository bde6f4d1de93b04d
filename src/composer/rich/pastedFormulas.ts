import { texOf } from '#base/formulaXml.ts';
import { escapeHtml } from '#content/htmlText.ts';
import { smallFigures } from '#documents/smallFigures.ts';

const ANY = /<(?:su[bp]|math|m:oMath)\b|\\displaystyle/i;
/** Word keeps its formulas in remarks, beside pictures of them on its own disk. */
const WORD_FORMULA = /<!--\[if gte msEquation \d+\]>([^]*?)<!\[endif\]-->/g;

/** Formulas, exponents and indices of a copied page. As bare letters x² would be x2. */
export function keepFormulas(html: string): string {
  if (!ANY.test(html)) return html;
  const readable = html.replace(WORD_FORMULA, (_, xml) => escapeHtml(written(texOf(xml))));
  const { body } = new DOMParser().parseFromString(readable, 'text/html');
  // Pages draw a formula, and keep beside it how it was written, or at least what it is made of.
  for (const formula of body.querySelectorAll('math')) {
    const source = formula.querySelector('annotation[encoding="application/x-tex"]');
    const drawn = formula.closest('.katex, .MathJax, mjx-container') ?? formula;
    const tex = source?.textContent ?? texOf(new XMLSerializer().serializeToString(formula));
    drawn.replaceWith(written(tex));
  }
  for (const picture of body.querySelectorAll<HTMLImageElement>('img[alt*="\\\\displaystyle"]'))
    picture.replaceWith(written(picture.alt));
  for (const part of body.querySelectorAll('sup, sub')) {
    const text = part.textContent.trim().replaceAll('−', '-');
    const sign = part.localName === 'sup' ? '^' : '_';
    // Ordinals and notes are words: 1st, [2].
    part.replaceWith(smallFigures(`${sign}{${text}}`, text.length === 1 ? sign + text : text));
  }
  return body.innerHTML;
}

const written = (tex: string) =>
  `$${tex
    .trim()
    .replace(/^\{\\displaystyle\s*([^]*)\}$/, '$1')
    .trim()}$`;
