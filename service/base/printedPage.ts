/** A line that was found in a picture, in the order of rows. */
export interface PrintedLine {
  text: string;
  /** How surely it was read, up to 1. */
  confidence: number;
  box: { x: number; width: number; height: number };
}

export const sureness = (lines: PrintedLine[]) =>
  lines.reduce((sum, { confidence }) => sum + confidence, 0) / (lines.length || 1);

/** Whether a line runs up or down the picture. A letter of a table is higher than wide where it stands, too. */
const isLying = ({ text, box }: PrintedLine) =>
  box.height > box.width * (text.trim().length > 1 ? 1.5 : 2.5);

/**
 * How far a page must be turned that was photographed from above. What runs up or down the picture is read as if it
 * ran down. Of a page on its head next to nothing is read, of the worst handwriting still about half.
 */
export function turnOf(lines: PrintedLine[]): number {
  const length = (lying: boolean) =>
    lines
      .filter((line) => isLying(line) === lying)
      .reduce((sum, { box }) => sum + Math.max(box.width, box.height), 0);
  const isRead = !lines.length || sureness(lines) > 0.3;
  if (length(true) > length(false)) return isRead ? 270 : 90;
  return isRead ? 0 : 180;
}

/** The text of a page, whose columns are read one after the other. */
export const textOfPage = (lines: PrintedLine[]): string =>
  columnsOf(lines, numbersOn(lines)).map(textOfLines).join('\n');

type NumberOf = (line: PrintedLine) => number;

/** "3.5 N" beside a drawing is none. */
const NUMBER = /^\s*(\d{1,3})\s*(?:[．、]|\.(?!\d+\D{0,3}$))/;
const MAY_BE_DECIMAL = /^\s*\d+\.\d/;

/** The numbers of questions. "2.5×4=" has one only where all on the page count on, or none is sure. */
function numbersOn(lines: PrintedLine[]): NumberOf {
  const numberOf = ({ text }: PrintedLine) => Number(NUMBER.exec(text)?.[1] ?? 0);
  const isSure = ({ text }: PrintedLine) => !MAY_BE_DECIMAL.test(text);
  const numbers = lines
    .map(numberOf)
    .filter(Boolean)
    .toSorted((one, other) => one - other);
  const isCounted = numbers.every((number, at) => !at || number === numbers[at - 1] + 1);
  if (isCounted || !lines.some((line) => isSure(line) && numberOf(line))) return numberOf;
  return (line) => (isSure(line) ? numberOf(line) : 0);
}

/** How many questions follow the one that has the number before theirs. */
function countedIn(parts: PrintedLine[][], numberOf: NumberOf) {
  const numbers = parts.flat().map(numberOf).filter(Boolean);
  return numbers.filter((number, at) => number === numbers[at - 1] + 1).length;
}

/** Only where questions stand side by side are there columns, and their numbers tell which comes next. */
function columnsOf(lines: PrintedLine[], numberOf: NumberOf): PrintedLine[][] {
  const numbered = lines.filter(numberOf);
  const readings = numbered
    // A page is seldom quite straight.
    .map(({ box }) => box.x - box.height / 2)
    .filter((edge) => numbered.some((line) => isLeftOf(edge, line)))
    .toSorted((one, other) => one - other)
    .flatMap((edge) => [partedAt(edge, lines), partedAt(edge, lines, numberOf)]);
  const counted = readings.map((parts) => countedIn(parts, numberOf));
  const most = Math.max(...counted);
  const best = readings[counted.indexOf(most)];
  return best && most >= countedIn([lines], numberOf)
    ? best.flatMap((part) => columnsOf(part, numberOf))
    : [lines];
}

const isLeftOf = (edge: number, { box }: PrintedLine) => box.x + box.width <= edge;

/**
 * What reaches over the edge, such as a heading, what is left of it, and what is right of it; then the same again below
 * the next heading, or below the next line on the left that `begins` a row.
 */
function partedAt(edge: number, lines: PrintedLine[], begins?: (line: PrintedLine) => unknown) {
  const parts: PrintedLine[][] = [];
  for (const line of lines) {
    const place = line.box.x >= edge ? 2 : isLeftOf(edge, line) ? 1 : 0;
    const isBelow = place === 0 && parts.slice(-2).some(({ length }) => length);
    if (!parts.length || isBelow || (place === 1 && begins?.(line))) parts.push([], [], []);
    parts.at(place - 3)!.push(line);
  }
  return parts.filter(({ length }) => length);
}

const BEGINS = /^(?:\d{1,3}\s*[.．、)）]|[A-H]\s*[.．、)）]|(?:[^：:]{1,8}|[A-Za-z' ]{1,20})[：:])/;

/** Lines as they were meant: one that fills the page goes on in the next, and options stand below each other. */
function textOfLines(lines: PrintedLine[]): string {
  const edge = Math.max(...lines.map(({ box }) => box.x + box.width));
  let text = '';
  let isFull = false;
  for (const { text: written, box } of lines) {
    const line = written
      .trim()
      // The letter looks like the sign, and only one of them stands before these.
      .replace(/×(?=\s*[=+<>-])/g, 'x')
      // Of the place for an answer only a bracket may be seen.
      .replace(/（\s*[)）]?$/, '（　　）')
      .replace(/(?<=^A\s*[.．、].*?)\s+(?=[B-H]\s*[.．、])/g, '\n');
    text += (!text || (isFull && !BEGINS.test(line)) ? '' : '\n') + line;
    isFull = box.x + box.width > edge * 0.93;
  }
  return text;
}
