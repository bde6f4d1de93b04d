/*
 * Turns Markdown into ProseMirror nodes, by a dialect that settles what line feeds and breaks
 * mean. `BlockReader` takes the text token by token, converts blocks and goes down into their
 * inline parts, with the marks gathered on the way. For a message the result is written back and
 * compared, first block by block and then as a whole, and what differs is kept as plain lines.
 * Documents skip that comparison; there only a token without a matching node stays as its raw
 * text.
 */
import type { Mark, Node, Schema } from '@tiptap/pm/model';
import type { Token, Tokens } from 'marked';
import type { Dialect } from '#composer/rich/writeMarkdown.ts';
import { lineFeedsBetween, writeMarkdown } from '#composer/rich/writeMarkdown.ts';
import { ownTextLexer } from '#content/lexer.ts';
import { listNumbers } from '#content/listNumbers.ts';
import { lexBlocks } from '#content/syntax/lexBlocks.ts';

/** One paragraph for each line, as it is written. */
export function readLines(schema: Schema, text: string): Node[] {
  // An empty line becomes a paragraph without content, because ProseMirror refuses empty text
  // nodes. So "a\n\nb" gives three paragraphs.
  return text
    .split('\n')
    .map((line) => schema.nodes.paragraph.create(null, line ? schema.text(line) : null));
}

/**
 * Markdown as blocks of the editor. What the editor would write differently stays the text that it
 * is: a message is never changed by being shown.
 */
export function readMessage(schema: Schema, text: string): Node[] {
  const blocks = new BlockReader(schema, 'message').read(text);
  // The reader has already compared each block by itself. This second look at the whole catches
  // differences that arise between blocks.
  const isSame = writeMarkdown(schema.topNodeType.create(null, blocks), 'message') === text;
  return isSame ? blocks : readLines(schema, text);
}

/**
 * A document in Markdown. Its blocks count, not how they were written. One with breaks writes them as tags: a mere line
 * feed in it was pasted, or typed into a plain field, and parts two lines.
 */
export function readDocument(
  schema: Schema,
  text: string,
  dialect: Exclude<Dialect, 'message'> = 'document',
): Node[] {
  // "a\n<br/>b" becomes "a<br/>b", so the feed and the tag don't count as two breaks. After an
  // empty line the tag is left alone, since there it is a block of its own.
  return new BlockReader(schema, dialect).read(text.replace(/(?<!\n)\n<br\/>/g, '<br/>'));
}

class BlockReader {
  #schema: Schema;
  #dialect: Dialect;

  constructor(schema: Schema, dialect: Dialect) {
    this.#schema = schema;
    this.#dialect = dialect;
  }

  read(text: string): Node[] {
    const blocks: Node[] = [];
    // Line feeds seen since the last block. Those at the end of one token, in blank tokens and at
    // the start of the next add up to one gap, which `#emptyLines` turns into empty paragraphs.
    let lineFeeds = 0;
    for (const token of lexBlocks(text, ownTextLexer.defaults)) {
      const content = token.raw.replace(/^\n+|\n+$/g, '');
      if (!content) {
        lineFeeds += token.raw.length;
        continue;
      }
      const [first, ...others] = this.#blocksOf(token, content);
      lineFeeds += /^\n*/.exec(token.raw)![0].length;
      blocks.push(...this.#emptyLines(blocks.at(-1), first, lineFeeds), first, ...others);
      lineFeeds = /\n*$/.exec(token.raw)![0].length;
    }
    if (this.#dialect === 'message') blocks.push(...this.#empty(lineFeeds));
    // The editor needs at least one block, so an empty text gives one empty paragraph.
    return blocks.length ? blocks : this.#empty(1);
  }

  #blocksOf(token: Token, content: string): Node[] {
    const blocks = this.#convert(token);
    if (this.#dialect !== 'message') {
      // Breaks alone are the empty lines that they stand for.
      const breaks = /^(?:<br ?\/?>)+$/.test(content) ? content.split('>').length - 1 : 0;
      // "<br/><br/>" split at ">" has three pieces, less one makes two breaks and so two empty
      // paragraphs.
      return breaks ? this.#empty(breaks) : (blocks ?? [this.#paragraph(token.raw.trim())]);
    }
    const lines = blocks?.flatMap((block) => this.#splitLines(block));
    const text = lines && writeMarkdown(this.#schema.topNodeType.create(null, lines), 'message');
    // Compares this block alone, so one that would be written differently falls back to lines
    // without taking its neighbours along.
    return lines && text === content ? lines : readLines(this.#schema, content);
  }

  #emptyLines(upper: Node | undefined, lower: Node, lineFeeds: number): Node[] {
    if (this.#dialect !== 'message') return [];
    // Takes off the line feeds that the writer puts between the two blocks anyway. Three feeds
    // between two lines of text, less the one that parts them, leave two empty paragraphs. Before
    // the first block nothing is taken off.
    return this.#empty(lineFeeds - (upper ? lineFeedsBetween(upper, lower) : 0));
  }

  /**
   * A negative count, where the text has fewer line feeds than the writer would put, gives no
   * paragraphs.
   */
  #empty(count: number): Node[] {
    return Array.from({ length: Math.max(0, count) }, () => this.#schema.nodes.paragraph.create());
  }

  #paragraph(text: string): Node {
    return this.#schema.nodes.paragraph.create(null, text ? this.#schema.text(text) : null);
  }

  /** In a message every line stands alone. */
  #splitLines(block: Node): Node[] {
    if (block.type.name !== 'paragraph') return [block];
    const lines: Node[][] = [[]];
    block.forEach((node) => {
      if (node.type.name === 'hardBreak') lines.push([]);
      else lines.at(-1)!.push(node);
    });
    return lines.map((line) => block.type.create(null, line));
  }

  /** `null` for what the editor has no block for. */
  #convert(token: Token): Node[] | null {
    const { nodes } = this.#schema;
    switch (token.type) {
      case 'paragraph':
      case 'text': {
        const [only, more] = (token as Tokens.Paragraph).tokens ?? [];
        // Only a picture that is alone in its paragraph becomes an image block. Beside other words
        // it stays text as it was written.
        if (nodes.image && only?.type === 'image' && !more) {
          const { href: src, text: alt, title } = only;
          return [nodes.image.create({ src, alt, title })];
        }
        return this.#linesOf(token as Tokens.Text).map((line) =>
          nodes.paragraph.create(null, this.#inline(line)),
        );
      }
      case 'heading':
        return [
          nodes.heading.create({ level: token.depth }, this.#inline(token as Tokens.Heading)),
        ];
      case 'code': {
        const language = token.lang || null;
        return [
          nodes.codeBlock.create({ language }, token.text ? this.#schema.text(token.text) : null),
        ];
      }
      case 'hr':
        return [nodes.horizontalRule.create()];
      case 'blockquote':
        return [nodes.blockquote.create(null, this.#inner(token.tokens))];
      case 'list':
        return this.#list(token as Tokens.List);
      case 'table':
        return nodes.table ? [this.#table(token as Tokens.Table)] : null;
      default:
        return null;
    }
  }

  #inner(tokens: Token[] = []): Node[] {
    // The checkbox token is left out because the state of a task is read from the item itself.
    const blocks = tokens
      .filter(({ type }) => type !== 'space' && type !== 'checkbox')
      .flatMap((token) => this.#convert(token) ?? [this.#paragraph(token.raw.trim())]);
    // Items and quotes begin with a line of text.
    return blocks[0]?.type.name === 'paragraph' ? blocks : [...this.#empty(1), ...blocks];
  }

  #list(list: Tokens.List): Node[] | null {
    const { nodes } = this.#schema;
    const isTasks = list.items.some(({ task }) => task);
    // Without task lists in the schema null makes the caller keep the source text.
    if (isTasks && !nodes.taskList) return null;
    const items = list.items.map((item) =>
      isTasks
        ? nodes.taskItem.create({ checked: Boolean(item.checked) }, this.#inner(item.tokens))
        : nodes.listItem.create(null, this.#inner(item.tokens)),
    );
    if (isTasks) return [nodes.taskList.create(null, items)];
    if (!list.ordered) return [nodes.bulletList.create(null, items)];
    // The editor counts by itself: where numbers are left out, another list begins.
    const numbers = listNumbers(list);
    // Collects the indexes at which a run of numbers begins. For 1, 2, 7 these are 0 and 2, which
    // gives one list of two items and another that starts at 7. Index 0 is always among them,
    // since nothing stands before it to count on from.
    const places = numbers.flatMap((number, at) => (number === numbers[at - 1] + 1 ? [] : [at]));
    return places.map((at, index) =>
      nodes.orderedList.create(
        { start: at ? numbers[at] : Number(list.start) },
        items.slice(at, places[index + 1]),
      ),
    );
  }

  #table({ header, rows }: Tokens.Table): Node {
    const { nodes } = this.#schema;
    const row = (cells: Tokens.TableCell[], kind: 'tableHeader' | 'tableCell') =>
      nodes.tableRow.create(
        null,
        cells.map((cell) =>
          nodes[kind].create(null, nodes.paragraph.create(null, this.#inline(cell))),
        ),
      );
    return nodes.table.create(null, [
      row(header, 'tableHeader'),
      ...rows.map((cells) => row(cells, 'tableCell')),
    ]);
  }

  #linesOf(paragraph: Tokens.Text): Tokens.Text[] {
    if (this.#dialect !== 'documentWithBreaks') return [paragraph];
    const tokens = paragraph.tokens ?? [paragraph];
    // Code that is set in below a line stays as it stands.
    if (tokens.some(({ type, raw }) => type === 'codespan' && raw.includes('\n')))
      return [{ ...paragraph, tokens: [{ ...paragraph, type: 'text' }] }];
    const lines: Token[][] = [[]];
    for (const token of tokens) {
      // A break whose raw text begins with the line feed is a mere new line and starts another
      // paragraph. One written with spaces or a backslash before the feed stays a break within its
      // line.
      if (token.type === 'br' && token.raw.startsWith('\n')) lines.push([]);
      else lines.at(-1)!.push(token);
    }
    return lines.map((tokens) => ({ ...paragraph, tokens }));
  }

  #inline({ tokens, text }: { tokens?: Token[]; text: string }): Node[] {
    return (tokens ?? [{ type: 'text', raw: text, text }]).flatMap((token) =>
      this.#words(token, []),
    );
  }

  #words(token: Token, marks: readonly Mark[]): Node[] {
    const { nodes, marks: kinds } = this.#schema;
    const marked = (name: string, attributes = {}) => {
      // Adds to the marks from further out, so bold within italic carries both. A mark that the
      // schema lacks gives undefined, and the caller then keeps the raw text.
      const more = kinds[name]?.create(attributes).addToSet(marks);
      return more && (token as Tokens.Strong).tokens.flatMap((inner) => this.#words(inner, more));
    };
    const raw = () => this.#rawWords(token.raw, marks);
    switch (token.type) {
      case 'strong':
        return marked('bold') ?? raw();
      case 'em':
        return marked('italic') ?? raw();
      case 'del':
        return marked('strike') ?? raw();
      case 'link':
        // A bare address stays plain text, since written as a link it would no longer be the same
        // characters.
        return (token.autolink ? null : marked('link', { href: token.href })) ?? raw();
      case 'codespan':
        return [this.#schema.text(token.text, kinds.code.create().addToSet(marks))];
      case 'br': {
        // In a document only a break that was asked for is one.
        const isBreak = this.#dialect === 'message' || /^ {2}|\\/.test(token.raw);
        // Any other line feed becomes a space, as Markdown shows it.
        return isBreak ? [nodes.hardBreak.create()] : [this.#schema.text(' ', marks)];
      }
      case 'mention': {
        const { id, label, triggerChar } = token;
        return nodes.mention ? [nodes.mention.create({ id, label, char: triggerChar })] : raw();
      }
      default:
        return raw();
    }
  }

  #rawWords(text: string, marks: readonly Mark[]): Node[] {
    // Documents carry breaks as tags, while in a message such a tag is literal text.
    // "a<br/><br/>b" splits into "a", an empty piece and "b": each piece after the first brings a
    // break, and the empty one adds no text.
    const pieces = this.#dialect === 'message' ? [text] : text.split(/<br ?\/?>/);
    return pieces.flatMap((piece, place) => [
      ...(place ? [this.#schema.nodes.hardBreak.create()] : []),
      ...(piece ? [this.#schema.text(piece, marks)] : []),
    ]);
  }
}
