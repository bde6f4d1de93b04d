export type Place = 'superscript' | 'subscript';

const SIGNS = '0123456789+-−';
const SMALL = { superscript: '⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁻', subscript: '₀₁₂₃₄₅₆₇₈₉₊₋₋' };

/**
 * What a document sets high or low, where its text has one height: 10⁸ is no 108. Other powers and indices
 * become formulas. Words stay, as in 5th and F浮.
 */
export function smallText(text: string, place: Place): string {
  if (/^[\d+−-]+$/.test(text))
    return text.replace(/./g, (sign) => SMALL[place][SIGNS.indexOf(sign)]);
  const isFormula = /^[a-z\d+−()-]{1,12}$/i.test(text) && !/^[a-z]{2,}$/i.test(text);
  return isFormula ? `$${place === 'superscript' ? '^' : '_'}{${text}}$` : text;
}
