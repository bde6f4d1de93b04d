import { TextSelection } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';

/**
 * What is written over several blocks replaces them. Left to the browser, a word of an input method
 * tears a selected table, and what was selected stays in the text though nobody sees it.
 */
export function clearSelected(view: EditorView) {
  const { selection, tr } = view.state;
  const isInOneLine =
    selection instanceof TextSelection && selection.$from.sameParent(selection.$to);
  if (!selection.empty && !isInOneLine) view.dispatch(tr.deleteSelection());
}
