/*
 * Draws a chat with folded blocks and checks which of their texts can be read when the page is
 * handed over to become a PDF.
 */
import { expect, test, vi } from 'vitest';
import { buildHistoryFromMessages } from '#chat/record/messageTree.ts';
import { drawChatPdf } from '#conversations/downloads/chatPicture.ts';

vi.mock('#documents/pdfPicture.ts', () => ({
  // `innerText` leaves out what isn't displayed, so a block that stayed closed is missing from the
  // result.
  pictureToPdf: async (element: HTMLElement) => element.innerText,
}));

test('on paper stand all solutions, also those within others, and no thoughts', async () => {
  const folded = (title: string, text: string, type = '') =>
    `<details${type}>\n<summary>${title}</summary>\n\n${text}\n\n</details>`;
  const content = [
    folded('Thought', 'Hm', ' type="reasoning"'),
    folded('Hint', `Halve it\n\n${folded('Solution', 'Two')}`),
  ].join('\n\n');
  const history = buildHistoryFromMessages([
    { role: 'user', content: 'Half of four?' },
    { role: 'assistant', content, done: true },
  ]);

  const paper = await drawChatPdf({ id: 'c', title: '', history });
  // `[^]*` also spans line breaks, so this checks the order as well.
  expect(paper).toMatch(/Half of four\?[^]*Halve it[^]*Two/);
  expect(paper).not.toContain('Hm');
});
