/**
 * Turns Chinese numerals into figures that can be compared or calculated with. Text that already
 * has digits only gets its signs replaced by MIXED; the rest must match NUMERAL as a whole and is
 * then summed up by valueOf.
 */
const DIGITS = '零一二三四五六七八九';
const UNITS: Record<string, number> = { 十: 10, 百: 100, 千: 1000 };
const NUMERAL =
  /^(负?)(?:([零一二三四五六七八九十百千万亿]+)分之)?([零一二三四五六七八九十百千万亿]+)(?:点([零一二三四五六七八九]+))?([\u4e00-\u9fff]{0,2})$/;

const MIXED: [RegExp, string][] = [
  [/^(?:负|零下)(?=\d)/, '-'],
  [/(?<=\d)又(?=\d)/, ' '],
  [/(\d+)分之(\d+)/, '$2/$1'],
  [/(?<=\d)万/, '*10^4'],
  [/(?<=\d)亿/, '*10^8'],
];

/** 三分之一 as 1/3, 九点八 as 9.8, 两个 as 2个, 3万 as 3*10^4. Whatever is more than a number stays as it is. */
export function fromChineseNumeral(text: string) {
  if (/\d/.test(text)) {
    return MIXED.reduce((mixed, [words, signs]) => mixed.replace(words, signs), text);
  }
  const [, minus, below, whole, decimals, counted = ''] =
    NUMERAL.exec(text.replaceAll('两', '二').replaceAll('〇', '零')) ?? [];
  // 半 adds a half that the pattern can't count, so such text stays as it is.
  if (!whole || counted.includes('半')) return text;
  const number = `${minus && '-'}${valueOf(whole)}${decimals ? `.${digitsOf(decimals)}` : ''}`;
  return (below ? `${number}/${valueOf(below)}` : number) + counted;
}

const digitsOf = (text: string) => [...text].map((sign) => DIGITS.indexOf(sign)).join('');

function valueOf(text: string) {
  if (!/[十百千万亿]/.test(text)) return Number(digitsOf(text));
  let [total, part, digit] = [0, 0, 0];
  for (const sign of text) {
    if (sign in UNITS) {
      // A unit without a digit counts once: 十二 is 10 + 2.
      part += (digit || 1) * UNITS[sign];
      digit = 0;
    } else if (sign === '万' || sign === '亿') {
      // 五亿六千万, but 三万亿.
      total = sign === '万' ? total + (part + digit) * 1e4 : (total + part + digit) * 1e8;
      // 三千二百万五 has put 3200 * 10000 into total here, and 五 starts afresh.
      [part, digit] = [0, 0];
    } else digit = DIGITS.indexOf(sign);
  }
  return total + part + digit;
}
