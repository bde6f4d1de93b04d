import { smallFigures } from '#documents/smallFigures.ts';

const ANY = /<(?:su[bp]|math)\b|\\displaystyle/i;

/** Formulas, exponents and indices of a copied page. As bare letters x² would be x2. */
export function keepFormulas(html: string): string {
  if (!ANY.test(html)) return html;
  const { body } = new DOMParser().parseFromString(html, 'text/html');
  // Pages draw a formula, and keep beside it how it was written.
  for (const source of body.querySelectorAll('annotation[encoding="application/x-tex"]')) {
    const drawn = source.closest('.katex') ?? source.closest('math');
    drawn?.replaceWith(written(source.textContent));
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
