import type { Fragment, Node } from '@tiptap/pm/model';

/**
 * How lines become Markdown. In a message each line that is seen is a line that is sent. In a
 * document paragraphs have a blank line between them, and breaks may be written as tags.
 */
export type Dialect = 'message' | 'document' | 'documentWithBreaks';

const BREAKS: Record<Dialect, string> = {
  message: '\n',
  document: '  \n',
  documentWithBreaks: '<br/>',
};

/** Blocks never change, so each is written once: with a long text a key costs no more than with a short one. */
const written: Record<Dialect, WeakMap<Node, string>> = {
  message: new WeakMap(),
  document: new WeakMap(),
  documentWithBreaks: new WeakMap(),
};

const isEmptyLine = (block: Node) => block.type.name === 'paragraph' && !block.childCount;

export function writeMarkdown(parent: Node | Fragment, dialect: Dialect): string {
  return dialect === 'message' ? writeLines(parent) : writeParagraphs(parent, dialect);
}

function writeLines(parent: Node | Fragment): string {
  let text = '';
  let previous: Node | null = null;
  let emptyLines = 0;
  parent.forEach((block) => {
    if (isEmptyLine(block)) {
      emptyLines += 1;
      return;
    }
    if (previous) text += '\n'.repeat(lineFeedsBetween(previous, block));
    text += '\n'.repeat(emptyLines) + writeBlock(block, 'message');
    emptyLines = 0;
    previous = block;
  });
  // A text of empty lines alone begins with the first of them.
  return text + '\n'.repeat(previous ? emptyLines : Math.max(0, emptyLines - 1));
}

function writeParagraphs(parent: Node | Fragment, dialect: Dialect): string {
  const pieces: string[] = [];
  let isGap = false;
  parent.forEach((block) => {
    const wasGap = isGap;
    isGap = isEmptyLine(block);
    if (!isGap) pieces.push(writeBlock(block, dialect));
    else if (dialect === 'documentWithBreaks')
      pieces.push(wasGap ? pieces.pop() + BREAKS[dialect] : BREAKS[dialect]);
  });
  // Nothing was written yet.
  return parent.childCount === 1 && isGap ? '' : pieces.join('\n\n');
}

/** Below these, a line would still belong to them. */
const HELD_OPEN = ['bulletList', 'orderedList', 'taskList', 'blockquote', 'table'];

/** How many line feeds keep two blocks of a message apart. */
export function lineFeedsBetween(upper: Node, lower: Node): 1 | 2 {
  const [above, below] = [upper.type.name, lower.type.name];
  if (['paragraph', 'table'].includes(below)) return HELD_OPEN.includes(above) ? 2 : 1;
  if (above === below && HELD_OPEN.includes(above)) return 2;
  if (above !== 'paragraph') return 1;
  // A rule would make the line above it a heading.
  return below === 'horizontalRule' || isLateList(lower) || !lower.textContent.trim() ? 2 : 1;
}

/** Only a list from 1 on interrupts a text. */
const isLateList = ({ type, attrs }: Node) => type.name === 'orderedList' && attrs.start !== 1;

export function writeBlock(block: Node, dialect: Dialect): string {
  const known = written[dialect].get(block);
  if (known !== undefined) return known;
  const text = composeBlock(block, dialect);
  written[dialect].set(block, text);
  return text;
}

function composeBlock(block: Node, dialect: Dialect): string {
  switch (block.type.name) {
    case 'heading':
      return `${'#'.repeat(block.attrs.level)} ${writeLine(block, dialect)}`;
    case 'codeBlock':
      return writeCode(block);
    case 'horizontalRule':
      return '---';
    case 'blockquote':
      return writeInner(block, dialect)
        .replace(/^(?=.)/gm, '> ')
        .replace(/^$/gm, '>');
    case 'bulletList':
    case 'taskList':
    case 'orderedList':
      return writeList(block, dialect);
    case 'table':
      return writeTable(block, dialect);
    case 'image':
      return writePicture(block);
    default:
      return block.isTextblock ? writeLine(block, dialect) : writeInner(block, dialect);
  }
}

/** What stands inside a quote or an item. */
function writeInner(parent: Node, dialect: Dialect): string {
  let text = '';
  parent.forEach((block, _, place) => {
    const isNested = block.type.name.endsWith('List') && !isLateList(block);
    if (place) text += isNested ? '\n' : '\n\n';
    text += writeBlock(block, dialect);
  });
  return text;
}

function writeList(list: Node, dialect: Dialect): string {
  const items: string[] = [];
  list.forEach((item, _, place) => {
    let marker = '- ';
    if (list.type.name === 'orderedList') marker = `${(list.attrs.start ?? 1) + place}. `;
    const indent = '\n' + ' '.repeat(marker.length);
    if (list.type.name === 'taskList') marker += item.attrs.checked ? '[x] ' : '[ ] ';
    const content = writeInner(item, dialect).replace(/\n(?=.)/g, indent);
    items.push((marker + content).trimEnd());
  });
  return items.join('\n');
}

function writeCode(block: Node): string {
  const code = block.textContent;
  const longest = Math.max(2, ...(code.match(/`{3,}/g) ?? []).map(({ length }) => length));
  const fence = '`'.repeat(longest + 1);
  return `${fence}${block.attrs.language ?? ''}\n${code}${code ? '\n' : ''}${fence}`;
}

function writeTable(table: Node, dialect: Dialect): string {
  const rows: string[][] = table.children.map(() => []);
  table.forEach((row, _, top) => {
    let column = 0;
    row.forEach((cell) => {
      const { colspan, rowspan } = cell.attrs;
      const text = writeInner(cell, dialect).replace(/(?:\s*(?:\n|<br\/>))+/g, ' ');
      // A cell from above may reach down to here.
      while (column in rows[top]) column += 1;
      for (const line of rows.slice(top, top + rowspan))
        for (let place = column; place < column + colspan; place += 1) line[place] = '';
      rows[top][column] = text.trim().replace(/\\?\|/g, '\\|');
    });
  });
  const width = Math.max(...rows.map(({ length }) => length));
  const line = (cells: string[]) =>
    `| ${Array.from({ length: width }, (_, place) => cells[place] ?? '').join(' | ')} |`;
  const [head, ...body] = rows.map(line);
  return [head, line(Array(width).fill('---')), ...body].join('\n');
}

function writePicture({ attrs: { src, alt, title } }: Node): string {
  return `![${alt ?? ''}](${src ?? ''}${title ? ` "${title}"` : ''})`;
}

// Lines

const SIGNS: Record<string, string> = { bold: '**', italic: '*', strike: '~~' };

/** Text with its marks. What people type as Markdown stays Markdown: nothing is escaped. */
function writeLine(block: Node, dialect: Dialect): string {
  let text = '';
  let open: string[] = [];

  /** Blanks stand outside of the signs, or those would be none. */
  function closeFrom(place: number) {
    const content = text.trimEnd();
    const signs = open
      .slice(place)
      .toReversed()
      .map((name) => SIGNS[name]);
    text = content + signs.join('') + text.slice(content.length);
    open = open.slice(0, place);
  }

  block.forEach((node) => {
    const words = writeWords(node, dialect);
    const wanted = Object.keys(SIGNS).filter((name) =>
      node.marks.some((mark) => mark.type.name === name),
    );
    const kept = open.findIndex((name) => !wanted.includes(name));
    if (kept >= 0) closeFrom(kept);
    const added = wanted.filter((name) => !open.includes(name));
    if (words.trim() && added.length) {
      const start = words.length - words.trimStart().length;
      text +=
        words.slice(0, start) + added.map((name) => SIGNS[name]).join('') + words.slice(start);
      open.push(...added);
    } else text += words;
  });
  closeFrom(0);
  // The lines of a formula are its own: a tag would be read as part of it.
  return text.replace(/\$\$.+?\$\$/gs, (formula) => formula.replaceAll('<br/>', '\n'));
}

function writeWords(node: Node, dialect: Dialect): string {
  if (node.type.name === 'hardBreak') return BREAKS[dialect];
  if (node.type.name === 'mention') return `<${node.attrs.char}${node.attrs.id ?? ''}>`;
  const text = (node.text ?? '').replaceAll('\u00a0', ' ');
  const mark = (name: string) => node.marks.find(({ type }) => type.name === name);
  if (mark('code')) return writeCodeWords(text);
  const address = mark('link')?.attrs.href;
  return address && address !== text ? `[${text}](${address})` : text;
}

function writeCodeWords(text: string): string {
  const longest = Math.max(0, ...(text.match(/`+/g) ?? []).map(({ length }) => length));
  const fence = '`'.repeat(longest + 1);
  const gap = longest ? ' ' : '';
  return fence + gap + text + gap + fence;
}
