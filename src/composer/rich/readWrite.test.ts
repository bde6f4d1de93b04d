/*
 * Checks against the editor's own schema that Markdown read into blocks and written out again is
 * the same text, and that the blocks are of the expected kinds. Messages have to come back
 * character for character, whatever they hold. The later tests cover documents, where some line
 * feeds and list signs are meant to change.
 */
import { getSchema } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { expect, test } from 'vitest';
import { textExtensions } from '#composer/rich/extensions.ts';
import { readDocument, readMessage } from '#composer/rich/readMarkdown.ts';
import { writeMarkdown } from '#composer/rich/writeMarkdown.ts';

const schema = getSchema(textExtensions());
/**
 * Reduces blocks to their type names, top level only, so a nested list doesn't show in the
 * expected string.
 */
const kinds = (blocks: Node[]) => blocks.map(({ type }) => type.name).join(' ');

// Where a row looks like a list or heading but expects paragraphs, the text was kept as lines
// because the writer would have changed it.
test.each([
  ['第一行\n第二行\n\n\n空了两行', 'paragraph paragraph paragraph paragraph paragraph'],
  ['\n  前面空着  \n', 'paragraph paragraph paragraph'],
  ['**注意：**这里是 *重点*，~~不要~~ `a*b`', 'paragraph'],
  ['步骤：\n1. 配方\n2. 令 3 − a² = −1\n\n错在哪？', 'paragraph orderedList paragraph'],
  ['- [x] 坡度\n- [ ] 采访\n  - [ ] 环卫工人\n\n\n后面', 'taskList paragraph paragraph'],
  [
    '# 标题\n正文\n> 引用\n> 两行\n\n---\n完',
    'heading paragraph blockquote paragraph horizontalRule paragraph',
  ],
  ['看代码\n```py\na = 1\n\n\nif a:\n\tb\n```\n错在哪？', 'paragraph codeBlock paragraph'],
  ['````md\n```\n里面\n```\n````', 'codeBlock'],
  [
    '数据\n\n| 路口 | 深度 |\n| --- | --- |\n| a\\|b | **31** cm |\n\n完',
    'paragraph paragraph table paragraph',
  ],
  ['- a\n  1. b\n     - c\n- d', 'bulletList'],
  ['- a\n\n  3. b\n- d', 'bulletList'],
  // What the editor would write differently stays as it is.
  ['* a\n* b', 'paragraph paragraph'],
  ['__init__ 和 2*3*4，x**2 + y**2', 'paragraph'],
  ['$a*b*c$ 和 \\(x_1*y_2*z\\)，&lt; <div> \\*不是\\*', 'paragraph'],
  ['3. 从三开始\n4. 再来', 'orderedList'],
  ['1. A\n3. C\n7. B', 'paragraph paragraph paragraph'],
  ['标题\n===\n    缩进', 'paragraph paragraph paragraph'],
  ['#\n-\n1.', 'paragraph paragraph paragraph'],
  ['```js\n没有结束', 'paragraph paragraph'],
  ['def f():\n\n    return 1\n\n- a\n- b', 'paragraph paragraph paragraph paragraph bulletList'],
  ['[链接](https://a.example) ![图](b.png) https://a.example', 'paragraph'],
  ['', 'paragraph'],
  ['\n\n', 'paragraph paragraph paragraph'],
])('%j stands in the editor as %s and leaves it unchanged', (text, expected) => {
  const blocks = readMessage(schema, text);
  // This would hold for plain lines as well, so only the kinds below show whether the Markdown was
  // really understood.
  expect(writeMarkdown(schema.topNodeType.create(null, blocks), 'message')).toBe(text);
  expect(kinds(blocks)).toBe(expected);
});

/**
 * One sample of each kind of block, with two for numbered lists because a list may start at
 * another number than 1.
 */
const BLOCKS = [
  '字',
  '# 题',
  '- a',
  '1. a',
  '3. a',
  '- [ ] a',
  '> 引',
  '```\nc\n```',
  '---',
  '| a |\n| --- |\n| b |',
].map((text) => readMessage(schema, text)[0]);

/**
 * Bullets and tasks share a sort since both are written with "-". Kinds that aren't named here
 * have no sort and are never skipped.
 */
const SORTS: Record<string, string> = {
  bulletList: 'points',
  taskList: 'points',
  orderedList: 'numbers',
};

test.each(BLOCKS)('below a block %#, each other block is still one', (upper) => {
  // Ten samples make a hundred ordered pairs. Four pairs of bullets and tasks and four of numbered
  // lists drop out, which leaves 92.
  for (const lower of BLOCKS) {
    // Two lists of one sort are one list in Markdown.
    const sort = SORTS[upper.type.name];
    if (sort && sort === SORTS[lower.type.name]) continue;
    const text = writeMarkdown(schema.topNodeType.create(null, [upper, lower]), 'message');
    // Empty paragraphs are left out, as the line feeds that keep two blocks apart may be read as
    // such.
    const read = readMessage(schema, text).filter(
      (block) => block.type.name !== 'paragraph' || block.childCount,
    );
    expect(kinds(read), text).toBe(kinds([upper, lower]));
  }
});

// In the first row the two breaks that stand alone count as two empty paragraphs, which makes four
// with the text around them.
test.each([
  ['第一段\n\n<br/><br/>\n\n空了两行，再<br/>换行', 'paragraph paragraph paragraph paragraph'],
  [
    '# 浮力\n\n- 排开\n- 重力\n\n```py\na\n\n\nb\n```\n\n<br/>',
    'heading bulletList codeBlock paragraph',
  ],
  ['1. A\n2. D\n\n7. B', 'orderedList orderedList'],
  ['', 'paragraph'],
])('the document %j is %s and is saved as it was', (text, expected) => {
  const blocks = readDocument(schema, text);
  expect(kinds(blocks)).toBe(expected);
  // Written with breaks although it was read as a plain document, so that the tags come back as
  // tags.
  const written = writeMarkdown(schema.topNodeType.create(null, blocks), 'documentWithBreaks');
  expect(written).toBe(text);
});

test('a poem, a formula and code that were pasted keep their lines', () => {
  // Everything in `rest` has to come back as it is; only the single line feed within the poem
  // turns into a gap between paragraphs.
  const rest = '$$\nv = s/t\n$$\n\n??? 代码\n    ```py\n    a = 1\n    ```\n\n- a\n- b';
  const pasted = `床前明月光\n疑是地上霜\n\n${rest}`;
  const blocks = readDocument(schema, pasted, 'documentWithBreaks');
  const written = writeMarkdown(schema.topNodeType.create(null, blocks), 'documentWithBreaks');
  expect(written).toBe(`床前明月光\n\n疑是地上霜\n\n${rest}`);
});

test('a formula that was corrected keeps its lines, and breaks around it are breaks', () => {
  const { hardBreak, paragraph } = schema.nodes;
  const lines = ['由此', '$$', 'v = s/t', '$$', '得证'];
  // Puts a break after each of the five lines and drops the last one, which leaves four within one
  // paragraph.
  const line = lines.flatMap((text) => [schema.text(text), hardBreak.create()]).slice(0, -1);
  const written = writeMarkdown(
    schema.topNodeType.create(null, paragraph.create(null, line)),
    'documentWithBreaks',
  );
  // Starts from nodes instead of text: the breaks inside the formula are written as line feeds,
  // those around it as tags.
  expect(written).toBe('由此<br/>$$\nv = s/t\n$$<br/>得证');
});

test('a document without breaks of its own reads like Markdown anywhere', () => {
  const blocks = readDocument(schema, '一行\n又一行\n\n* a\n* b\n\n硬  \n换行');
  const written = writeMarkdown(schema.topNodeType.create(null, blocks), 'document');
  // A mere line feed has become a space and "*" a "-", while the break asked for by two spaces is
  // kept.
  expect(written).toBe('一行 又一行\n\n- a\n- b\n\n硬  \n换行');
});
