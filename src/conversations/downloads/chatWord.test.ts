/*
 * Writes a small chat as a Word file, reads its plain text back with mammoth and compares it
 * paragraph by paragraph, so order and literal tags are checked together.
 */
import { extractRawText } from 'mammoth';
import { expect, test } from 'vitest';
import { writeChatWord } from '#conversations/downloads/chatWord.ts';

test('Word has all that was said, and the tags that people asked about', async () => {
  const chat = [
    { role: 'user', content: '<p>a</p> 是什么？`<b>` 呢？若 $x<b$' },
    {
      role: 'assistant',
      content: '<think>Hm</think>一个**段落**[1]。',
      files: [{ type: 'image', url: 'a' }, { type: 'file' }],
      sources: [
        { source: { id: 'n' }, document: ['…'], metadata: [{ name: '网页笔记.md' }] },
        { source: { id: 'https://a.cn' }, document: ['…'], metadata: [] },
      ],
    },
    { role: 'tool' },
  ];
  // `tool` has no label here, so its heading falls back to the role in capitals, `TOOL:`.
  const labels = { image: '图片', roles: { user: '用户', assistant: '助手' } };
  const file = await writeChatWord('标签', chat as never, labels);
  const { value } = await extractRawText({ buffer: Buffer.from(await file.arrayBuffer()) });
  // Runs of line breaks part the paragraphs, and `filter(Boolean)` drops empty pieces.
  expect(value.split(/\s*\n+/).filter(Boolean)).toEqual([
    '标签',
    '用户:',
    '<p>a</p> 是什么？<b> 呢？若 $x<b$',
    '助手:',
    '[图片]',
    '一个段落[1]。',
    '[1] 网页笔记.md',
    '[2] https://a.cn',
    'TOOL:',
  ]);
});
