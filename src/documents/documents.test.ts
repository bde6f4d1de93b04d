/*
 * Packs Markdown into a real Word file and reads it back as HTML with mammoth, so the cases
 * compare what a reader of the file finds rather than the objects that were built. HTML shows
 * structure, links and emphasis, but not sizes, colours or distances.
 */
import { Document, Packer } from 'docx';
import { convertToHtml } from 'mammoth';
import { expect, test } from 'vitest';
import { createMarkdownDocxBlocks } from '#documents/docxBlocks.ts';

/** What Word reads, as HTML. */
async function wordOf(markdown: unknown, options = {}) {
  const file = new Document({
    sections: [{ children: createMarkdownDocxBlocks(markdown, options) }],
  });
  return (await convertToHtml({ buffer: await Packer.toBuffer(file) })).value;
}

// Numbers come back as plain text in paragraphs, since they are written out, while bullets come
// back as real lists. A level that is skipped, as under "3.", shows as a list within a list.
test.each([
  [
    'bold text around a formula',
    '因为 **最小值 \\(a^2\\) 成立**。',
    '<p>因为 <strong>最小值 \\(a^2\\) 成立</strong>。</p>',
  ],
  [
    'code that speaks of formulas and tags',
    '`\\(x\\)` 和 `<think>` 之后',
    '<p>\\(x\\) 和 &lt;think&gt; 之后</p>',
  ],
  [
    'code with its lines',
    '```tex\n\\(x\\)\n\n<analysis>\n```\n\n然后',
    '<p>\\(x\\)</p><p> </p><p>&lt;analysis&gt;</p><p>然后</p>',
  ],
  [
    'lists within lists',
    '3. 一\n   - **二**\n4. 三',
    '<p>3. 一</p><ul><li><ul><li><strong>二</strong></li></ul></li></ul><p>4. 三</p>',
  ],
  ['the numbers of single answers', '1. A\n3. C\n7. B', '<p>1. A</p><p>3. C</p><p>7. B</p>'],
  ['a quote', '> 先想\n>\n> 再写', '<p>先想</p><p>再写</p>'],
  [
    'links and pictures',
    '[讲义](https://a.b/c) ![图](https://a.b/c.png)',
    '<p><a href="https://a.b/c">讲义</a> (https://a.b/c) <em>[图]</em></p>',
  ],
  ['nothing', '', '<p> </p>'],
])('Word has %s', async (_, markdown, expected) => {
  expect(await wordOf(markdown, { formulasAsWritten: true })).toBe(expected);
});

// Without `formulasAsWritten` the formula goes through the default writer: `x_1^{12}` becomes
// x₁¹².
test('Word has tables', async () => {
  const html = await wordOf('| 元素 | 个数 |\n|---|---|\n| 氢 | $x_1^{12}$ |');
  // The wrapping tags are dropped to keep the cells readable. The blank at the end is the small
  // paragraph that follows each table.
  expect(html.replace(/<\/?(?:table|thead|tbody|p|strong)>/g, '')).toBe(
    '<tr><th>元素</th><th>个数</th></tr><tr><td>氢</td><td>x₁¹²</td></tr> ',
  );
});
