/**
 * The numbers of questions and the letters of options that Word counts by itself: they stand nowhere in the
 * text of a document, only the rule by which they are made.
 */

interface Level {
  start: number;
  format: string;
  /** `%1` is the number of the first level: "%1.", "（%1）", "%1.%2". */
  pattern: string;
}

interface List {
  levels: Level[];
  /** The style whose paragraphs are numbered by a level. */
  styles: string[];
}

const NUMERALS = '一二三四五六七八九';
const inChinese = (number: number) =>
  [
    number >= 20 && NUMERALS[Math.floor(number / 10) - 1],
    number >= 10 && '十',
    NUMERALS[(number % 10) - 1],
  ]
    .filter(Boolean)
    .join('');

const inRoman = (number: number) =>
  'i'
    .repeat(number)
    .replace(/i{5}/g, 'v')
    .replace(/vv/g, 'x')
    .replace(/x{5}/g, 'l')
    .replace('viiii', 'ix')
    .replace('iiii', 'iv')
    .replace('xxxx', 'xl');

/** After z comes aa, then bb. */
const inLetters = (number: number) =>
  String.fromCharCode(97 + ((number - 1) % 26)).repeat(Math.ceil(number / 26));

function written(number: number, format: string): string {
  if (number < 1 || number > 99) return String(number);
  if (/^(?:upper|lower)(?:Letter|Roman)$/.test(format)) {
    const text = format.endsWith('Letter') ? inLetters(number) : inRoman(number);
    return format.startsWith('upper') ? text.toUpperCase() : text;
  }
  if (/^(?:chinese|japanese|taiwanese)Counting/.test(format)) return inChinese(number);
  if (format.startsWith('decimalEnclosedCircle') && number <= 20)
    return String.fromCharCode(0x245f + number);
  if (format === 'decimalEnclosedParen') return `(${number})`;
  return String(number);
}

const fieldOf = (fields: string, key: string) =>
  new RegExp(`w:${key}="([^"]*)"`).exec(fields)?.[1] ?? '';
const valueOf = (xml: string, name: string) =>
  new RegExp(`<w:${name}\\s[^>]*?w:val="([^"]*)"`).exec(xml)?.[1];
const elements = (xml: string, name: string) =>
  Array.from(
    xml.matchAll(new RegExp(`<w:${name}(\\s[^>]*[^/>])>([^]*?)</w:${name}>`, 'g')),
    ([, fields, content]) => ({ content, field: (key: string) => fieldOf(fields, key) }),
  );

function readList(xml: string): List {
  const list: List = { levels: [], styles: [] };
  for (const { content, field } of elements(xml, 'lvl')) {
    const level = Number(field('ilvl'));
    list.styles[level] = valueOf(content, 'pStyle') ?? '';
    list.levels[level] = {
      start: Number(valueOf(content, 'start') ?? 1),
      format: valueOf(content, 'numFmt') ?? 'decimal',
      pattern: valueOf(content, 'lvlText') ?? '',
    };
  }
  return list;
}

/** The text of a document with its numbers. `wrap` makes a run of such a text. */
export function withNumbers(
  document: string,
  { numbering, styles }: { numbering: string; styles: string },
  wrap: (text: string) => string,
): string {
  const lists = new Map(
    elements(numbering, 'abstractNum').map(({ content, field }) => [
      field('abstractNumId'),
      { ...readList(content), counts: [] as number[] },
    ]),
  );
  const numbered = new Map(
    elements(numbering, 'num').map(({ content, field }) => {
      const restarts = elements(content, 'lvlOverride').flatMap(({ content, field }) => {
        const start = valueOf(content, 'startOverride');
        return start ? [{ level: Number(field('ilvl')), start: Number(start) }] : [];
      });
      return [
        field('numId'),
        { list: lists.get(valueOf(content, 'abstractNumId') ?? ''), restarts },
      ];
    }),
  );
  const ofStyles = new Map(
    elements(styles, 'style').map(({ content, field }) => [field('styleId'), content]),
  );

  // What a paragraph was before a change stands inside of what it is.
  const current = document.replace(/<w:pPrChange\s[^]*?<\/w:pPrChange>/g, '');
  return current.replace(/<w:pPr>([^]*?)<\/w:pPr>/g, (whole, settings: string) => {
    const style = valueOf(settings, 'pStyle') ?? '';
    const ofStyle = ofStyles.get(style) ?? '';
    const use = numbered.get(valueOf(settings, 'numId') ?? valueOf(ofStyle, 'numId') ?? '');
    if (!use?.list) return whole;
    const { levels, counts, styles } = use.list;
    const named = valueOf(settings, 'ilvl') ?? valueOf(ofStyle, 'ilvl');
    const at = Number(named ?? Math.max(0, style ? styles.indexOf(style) : 0));
    const level = levels[at];
    if (!level) return whole;

    for (const { level, start } of use.restarts.splice(0)) counts[level] = start - 1;
    counts[at] = (counts[at] ?? level.start - 1) + 1;
    counts.length = at + 1;
    if (level.format === 'bullet' || level.format === 'none') return whole;
    const number = level.pattern.replace(/%(\d)/g, (_, place: string) => {
      const { start, format } = levels[Number(place) - 1] ?? level;
      return written(counts[Number(place) - 1] ?? start, format);
    });
    return number.trim() ? whole + wrap(`${number} `) : whole;
  });
}
