const NUMERALS = '一二三四五六七八九十';

/** "A. 3", "B)4", "2：x", "一、正确" */
const LABELLED = new RegExp(`^\\s*([A-Za-z]|\\d{1,2}|[${NUMERALS}])\\s*[.．、):：]\\s*(.+)$`, 's');
/** "3.5 N", "8:30", "A、B 两点", "一、三象限" */
const PART_OF_TEXT = new RegExp(
  [
    '\\d+\\s*(?:[.．、]\\d|[:：]\\s*[\\d√])',
    '[A-Z]\\s*、\\s*[A-Z](?![A-Za-z\\d]|\\s+[a-z])',
    `[${NUMERALS}]、[${NUMERALS}]`,
  ]
    .map((start) => `^\\s*${start}`)
    .join('|'),
);

const placeOf = (label: string) =>
  NUMERALS.indexOf(label) + 1 || Number(label) || label.toUpperCase().charCodeAt(0);

/**
 * Options without the letters or numbers that their source has written before them. Those count only where every
 * option has one and they run on; one that somebody has taken out leaves a gap.
 */
export function splitLabels(options: string[]): { label?: string; text: string }[] {
  const found = options.map((text) => (PART_OF_TEXT.test(text) ? null : LABELLED.exec(text)));
  const places = found.map((match) => (match ? placeOf(match[1]) : NaN));
  const runOn = places.every((place, at) =>
    at ? [1, 2].includes(place - places[at - 1]) : !isNaN(place),
  );
  return options.map((text, at) => {
    const match = found[at];
    return runOn && match ? { label: match[1], text: match[2] } : { text };
  });
}
