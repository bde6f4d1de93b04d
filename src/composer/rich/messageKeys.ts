import type { Editor } from '@tiptap/core';
import { selectBlank } from '#composer/rich/blanks.ts';

const LISTS = ['listItem', 'taskItem'] as const;
const isInList = (editor: Editor) => LISTS.some((item) => editor.isActive(item));

/** A new line, item or line of code: whatever comes next at this place. */
function beginNext(editor: Editor) {
  return editor
    .chain()
    .first(({ commands }) => [
      () => LISTS.some((item) => editor.schema.nodes[item] && commands.splitListItem(item)),
      () => commands.newlineInCode(),
      () => commands.createParagraphNear(),
      () => commands.liftEmptyBlock(),
      () => commands.splitBlock(),
    ])
    .scrollIntoView()
    .run();
}

/**
 * How keys write a message. `taken`: the key is done with. `editor`: the editor alone answers it.
 * Every other key is first the composer's, where Enter sends.
 */
export function answerMessageKey(editor: Editor, event: KeyboardEvent): 'taken' | 'editor' | null {
  if (event.key === 'Tab') {
    if (!editor.isActive('codeBlock')) return selectBlank(editor) ? 'taken' : null;
    editor.view.dispatch(editor.state.tr.insertText('\t').scrollIntoView());
    return 'taken';
  }
  if (event.key !== 'Enter') return null;
  if (event.shiftKey && !event.ctrlKey && !event.metaKey) {
    const { parent } = editor.state.selection.$from;
    // A fence becomes a block of code.
    if (parent.textContent.trim().startsWith('```')) return 'editor';
    beginNext(editor);
    return 'taken';
  }
  return editor.isActive('codeBlock') || editor.isActive('heading') || isInList(editor)
    ? 'editor'
    : null;
}
