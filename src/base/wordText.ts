import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate';
import reader from 'mammoth';
import { withFormulas } from '#base/formulaXml.ts';

/** What the reader makes of a document: paragraphs, tables, and at the bottom texts. */
interface Piece {
  type: string;
  value?: string;
  children?: Piece[];
}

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
  return text;
}

/** The reader passes over formulas: it gets them as text. */
function rewrite(bytes: Uint8Array): Uint8Array {
  const texts = unzipSync(bytes, { filter: ({ name }) => /^word\/\w+\.xml$/.test(name) });
  const changed = Object.entries(texts).flatMap(([name, content]) => {
    const xml = strFromU8(content);
    if (!xml.includes('<m:oMath')) return [];
    const lines = xml.replace(/<\/?m:oMathPara(?:\s[^>]*)?>/g, '');
    const wrap = (text: string) => `<w:r><w:t xml:space="preserve">${text}</w:t></w:r>`;
    return [[name, strToU8(withFormulas(lines, wrap))]];
  });
  if (!changed.length) return bytes;
  return zipSync({ ...unzipSync(bytes), ...Object.fromEntries(changed) }, { level: 0 });
}

function textOf({ type, value, children = [] }: Piece): string {
  if (type === 'text') return value ?? '';
  if (type === 'tab') return '\t';
  if (type === 'break') return '\n';
  if (type === 'tableRow') return `${children.map(cellText).join(' | ')}\n`;
  const text = children.map(textOf).join('');
  return type === 'paragraph' ? `${text}\n\n` : type === 'table' ? `${text}\n` : text;
}

const cellText = (cell: Piece) =>
  textOf(cell)
    .trim()
    .replace(/\s*\n\s*/g, ' ');
