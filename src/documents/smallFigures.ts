import { normalizeMarkdownMathText } from '#content/math/mathText.ts';

const SIGNS = '0123456789+-';
const SMALL = { _: '₀₁₂₃₄₅₆₇₈₉₊₋', '^': '⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻' };

/** Writes the indices and powers of a plain formula as small figures: x₁, 10³. */
export function smallFigures(formula: string, otherwise = formula): string {
  const written = formula.replace(
    /([_^])(?:\{([\d+-]+)\}|(\d|[+-]\d+))/g,
    (_, place: keyof typeof SMALL, group?: string, single?: string) =>
      (group ?? single ?? '').replace(/./g, (sign) => SMALL[place][SIGNS.indexOf(sign)]),
  );
  return written === formula ? otherwise : written;
}

/** How a document without drawn formulas writes one, given as TeX. */
export type FormulaWriter = (tex: string) => string;
export const plainFormula: FormulaWriter = (tex) => smallFigures(normalizeMarkdownMathText(tex));
