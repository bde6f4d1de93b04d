import reader from 'mammoth';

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
  const file = { buffer: bytes as Buffer, arrayBuffer: bytes as unknown as ArrayBuffer };
  await reader.convertToHtml(file, { transformDocument });
  return text;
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
