/*
 * Builds a Word file from a title and the messages of a chat. `wholeMessage` first joins pictures
 * and references to a message's text, and the Markdown then becomes blocks below the speaker's
 * name. One section holds it all and is packed into a blob.
 */
import { Document, HeadingLevel, Packer, Paragraph, TextRun } from 'docx';
import type { ChatMessage } from '#chat/types.ts';
import { wholeMessage } from '#conversations/downloads/wholeMessage.ts';
import { keepTags, type ExportLabels } from '#content/chatExport.ts';
import { safeExportText } from '#content/exportText.ts';
import { createMarkdownDocxBlocks } from '#documents/docxBlocks.ts';
import { createDocxPrintSectionProperties } from '#documents/page.ts';
import { PALETTE } from '#documents/palette.ts';

const font = 'Microsoft YaHei';

/** A chat as a Word document. */
export function writeChatWord(title: string, branch: ChatMessage[], labels: ExportLabels) {
  const name = (role: string) => {
    // The label is looked up in lower case; without one the role itself is used, so `tool` gives
    // `TOOL`. The `||` catches an empty role.
    const text = `${labels.roles?.[role.toLowerCase()] ?? role}`.toUpperCase() || 'UNKNOWN';
    const run = new TextRun({ text: `${text}:`, bold: true, font, color: PALETTE.brand });
    return new Paragraph({ children: [run], spacing: { before: 240, after: 100 }, keepNext: true });
  };
  // Only what a person wrote goes through `keepTags`, so that tags they asked about stay readable
  // as text.
  const children = [
    new Paragraph({
      heading: HeadingLevel.TITLE,
      children: [new TextRun({ text: safeExportText(title), font, size: 40 })],
      spacing: { after: 200 },
    }),
    ...branch
      .map((message) => wholeMessage(message, labels))
      .flatMap(({ role, content }) => [
        name(role ?? ''),
        ...createMarkdownDocxBlocks(role === 'user' ? keepTags(content) : content, {
          font,
          imageLabel: labels.image,
          formulasAsWritten: true,
        }),
      ]),
  ];
  const sections = [{ properties: createDocxPrintSectionProperties(), children }];
  return Packer.toBlob(new Document({ creator: 'Tarnis AI', title, sections }));
}
