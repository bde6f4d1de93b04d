/*
 * Keeps a mention from copied HTML as one indivisible inline node, and writes it back as the same
 * kind of span.
 */
import { mergeAttributes, Node } from '@tiptap/core';

/** Somebody or something that a copied text names. */
export const Mention = Node.create({
  name: 'mention',
  group: 'inline',
  inline: true,
  atom: true,
  selectable: false,
  addAttributes: () => ({
    id: { parseHTML: (element) => element.dataset.id },
    label: { parseHTML: (element) => element.dataset.label ?? element.textContent.slice(1) },
    char: { default: '@', parseHTML: (element) => element.dataset.mentionSuggestionChar ?? '@' },
  }),
  parseHTML: () => [{ tag: 'span[data-type="mention"]' }],
  renderHTML({ node: { attrs }, HTMLAttributes: { id, label, char } }) {
    const data = { 'data-id': id, 'data-label': label, 'data-mention-suggestion-char': char };
    const text = `${attrs.char}${attrs.label ?? attrs.id ?? ''}`;
    return ['span', mergeAttributes({ class: 'mention', 'data-type': 'mention' }, data), text];
  },
  // Plain text shows the id where there is no label, as the HTML does.
  renderText: ({ node: { attrs } }) => `${attrs.char}${attrs.label ?? attrs.id ?? ''}`,
});
