import {
  type Extensions,
  InputRule,
  type Mark,
  markInputRule,
  wrappingInputRule,
} from '@tiptap/core';
import Blockquote from '@tiptap/extension-blockquote';
import Bold from '@tiptap/extension-bold';
import Code from '@tiptap/extension-code';
import CodeBlock from '@tiptap/extension-code-block';
import Document from '@tiptap/extension-document';
import HardBreak from '@tiptap/extension-hard-break';
import Heading from '@tiptap/extension-heading';
import HorizontalRule from '@tiptap/extension-horizontal-rule';
import Italic from '@tiptap/extension-italic';
import {
  BulletList,
  ListItem,
  ListKeymap,
  OrderedList,
  TaskItem,
  TaskList,
} from '@tiptap/extension-list';
import Paragraph from '@tiptap/extension-paragraph';
import Strike from '@tiptap/extension-strike';
import { Table, TableCell, TableHeader, TableRow } from '@tiptap/extension-table';
import Text from '@tiptap/extension-text';
import Underline from '@tiptap/extension-underline';
import { Dropcursor, Gapcursor, Selection, UndoRedo } from '@tiptap/extensions';
import { CodeColours } from '#composer/rich/codeColours.ts';
import { Mention } from '#composer/rich/mention.ts';

/**
 * Signs around words become the mark. Chinese has no blank before them, and neither products such as
 * 2*3*4 nor names such as __init__ are meant.
 */
const typedAs = (mark: Mark, sign: string) =>
  mark.extend({
    addInputRules() {
      const signs = sign.replace(/./g, '\\$&');
      const inner = `[^${sign[0]}]`;
      const find = new RegExp(
        `(?<![\\w)\\\\${sign[0]}])${signs}(?!\\s)(${inner}*${inner}(?<!\\s))${signs}$`,
      );
      return [markInputRule({ find, type: this.type })];
    },
  });

/** What every editor can hold. */
const BASIC: Extensions = [
  Document,
  Text,
  Paragraph,
  Heading,
  Blockquote,
  HorizontalRule,
  HardBreak,
  typedAs(Bold, '**'),
  typedAs(Italic, '*'),
  Underline,
  typedAs(Strike, '~~'),
  typedAs(Code, '`'),
  CodeBlock.configure({ HTMLAttributes: { class: 'hljs' } }),
  BulletList.extend({
    /** Points are written with "-": "+ 5" would become another number. */
    addInputRules() {
      return [wrappingInputRule({ find: /^\s*[-*]\s$/, type: this.type })];
    },
  }),
  OrderedList,
  ListItem,
  ListKeymap,
  Mention,
  Dropcursor,
  Gapcursor,
  // What is selected stays visible while a menu has the focus.
  Selection.configure({ className: 'editor-selection' }),
];

/** What only a rich text holds besides. */
const RICH: Extensions = [
  CodeColours,
  Table.configure({ resizable: true }),
  TableRow,
  TableHeader,
  TableCell,
  TaskList,
  // Its box looks like every other.
  TaskItem.extend({
    addNodeView() {
      const draw = this.parent?.();
      return (properties) => {
        const view = draw!(properties);
        (view.dom as HTMLElement).querySelector('input')!.className = 'tn-check';
        return view;
      };
    },
    /** "- [ ]" has become an item of a list before its box is complete. */
    addInputRules() {
      const inItem = new InputRule({
        find: /^\[([ x]?)\] $/,
        handler({ state, range, match, chain }) {
          if (state.selection.$from.node(-1).type.name !== 'listItem') return null;
          const isDone = match[1] === 'x';
          chain().deleteRange(range).toggleTaskList().run();
          if (isDone) chain().updateAttributes('taskItem', { checked: true }).run();
        },
      });
      return [inItem, ...(this.parent?.() ?? [])];
    },
  }).configure({ nested: true, a11y: { checkboxLabel: ({ textContent }) => textContent } }),
];

/** Documents that several people write have a history of their own. */
export function textExtensions({ richText = true, ownHistory = true } = {}): Extensions {
  return [...BASIC, ...(ownHistory ? [UndoRedo] : []), ...(richText ? RICH : [])];
}
