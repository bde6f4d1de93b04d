import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate';
import reader from 'mammoth';
import { withFormulas } from '#base/formulaXml.ts';
import { smallText, type Place } from '#base/smallText.ts';
import { withNumbers } from '#base/wordNumbers.ts';

/** What the reader makes of a document: paragraphs, tables, and at the bottom texts. */
interface Piece {
  type: string;
  value?: string;
  isUnderline?: boolean;
  verticalAlignment?: Place | 'baseline';
  children?: Piece[];
}

/** Stands for a picture: many formulas are some, and without them a sentence says something else. */
const PICTURE = '\ufffc';

/** The text of a Word document. Each row of a table has a line of its own. */
export async function readWord(bytes: Uint8Array): Promise<string> {
  let text = '';
  // The reader's own text has no rows, so of its work only the document is taken.
  const transformDocument = (document: Piece) => {
    text = textOf(document);
    return { ...document, children: [] };
  };
  // Node and browsers hand over their bytes under different names.
  const whole = rewrite(bytes);
  const file = { buffer: whole as Buffer, arrayBuffer: whole as unknown as ArrayBuffer };
  await reader.convertToHtml(file, { transformDocument });
  const words = text.replaceAll(PICTURE, '');
  const name = /\p{Script=Han}/u.test(words) ? '[图]' : '[picture]';
  return words.trim() ? text.replaceAll(PICTURE, name) : words;
}

const wrap = (text: string) => `<w:r><w:t xml:space="preserve">${text}</w:t></w:r>`;

/** The reader passes over formulas and the numbers of lists: it gets them as text. */
function rewrite(bytes: Uint8Array): Uint8Array {
  const texts = unzipSync(bytes, { filter: ({ name }) => /^word\/\w+\.xml$/.test(name) });
  const read = (name: string) => (name in texts ? strFromU8(texts[name]) : '');
  const lists = { numbering: read('word/numbering.xml'), styles: read('word/styles.xml') };
  const changed = Object.keys(texts).flatMap((name) => {
    const xml = read(name);
    const isNumbered = name === 'word/document.xml' && lists.numbering;
    if (!isNumbered && !xml.includes('<m:oMath')) return [];
    const lines = xml.replace(/<\/?m:oMathPara(?:\s[^>]*)?>/g, '');
    const numbered = isNumbered ? withNumbers(lines, lists, wrap) : lines;
    return [[name, strToU8(withFormulas(numbered, wrap))]];
  });
  if (!changed.length) return bytes;
  return zipSync({ ...unzipSync(bytes), ...Object.fromEntries(changed) }, { level: 0 });
}

function textOf({ type, value, isUnderline, verticalAlignment, children = [] }: Piece): string {
  if (type === 'text') return value ?? '';
  if (type === 'tab') return '\t';
  if (type === 'break') return '\n';
  if (type === 'image') return PICTURE;
  if (type === 'tableRow') return `${children.map(cellText).join(' | ')}\n`;
  const text = children.map(textOf).join('');
  // On paper a line to write on, which people make of blanks.
  if (isUnderline && /^(?:\s{2,}|\t)$/.test(text))
    return text.replace(/\t/g, '____').replace(/\s/g, '_');
  if (verticalAlignment && verticalAlignment !== 'baseline')
    return smallText(text, verticalAlignment);
  return type === 'paragraph' ? `${text}\n\n` : type === 'table' ? `${text}\n` : text;
}

const cellText = (cell: Piece) =>
  textOf(cell)
    .trim()
    .replace(/\s*\n\s*/g, ' ');
