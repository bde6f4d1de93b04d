/*
 * Finds the {{...}} blanks in the editor's text, selects them one after another and writes values
 * over them. Both exported functions read the editor's current state and change it through one
 * dispatched transaction. Filling ends by moving on to the first blank still without a value.
 */
import type { Editor } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { Selection, TextSelection, type Transaction } from '@tiptap/pm/state';
import { fillVariables, type VariableValues } from '#composer/inputVariables.ts';

/** Where the first `{{blank}}` stands from a position on. */
function findBlank(doc: Node, from: number): { from: number; to: number } | null {
  let found: { from: number; to: number } | null = null;
  doc.descendants((node, position) => {
    if (found || !node.text) return !found;
    // The search runs inside single text nodes, so a blank whose characters carry different marks
    // isn't found. With "Hi {{name}}" at position 1 and from 0, the blank spans 4 to 12.
    const start = Math.max(0, from - position);
    const blank = /\{\{.*?\}\}/s.exec(node.text.slice(start));
    if (blank) {
      const at = position + start + blank.index;
      found = { from: at, to: at + blank[0].length };
    }
    return false;
  });
  return found;
}

/** Selects the next blank behind the selection, else the first one. False when there is none. */
export function selectBlank(editor: Editor): boolean {
  const { doc, selection, tr } = editor.state;
  // Behind the last blank the search starts over from the top.
  const blank = findBlank(doc, selection.to) ?? findBlank(doc, 0);
  if (!blank) return false;
  editor.view.dispatch(
    tr.setSelection(TextSelection.create(doc, blank.from, blank.to)).scrollIntoView(),
  );
  return true;
}

/** Writes the values over their blanks. Lines of a value stay lines. */
export function fillBlanks(editor: Editor, values: VariableValues) {
  const { doc, schema, tr } = editor.state;
  const changes: ((transaction: Transaction) => void)[] = [];
  doc.descendants((node, position, parent) => {
    if (!node.text) return;
    const text = fillVariables(node.text, values);
    if (text === node.text) return;
    // Code keeps its line feeds as text; elsewhere each becomes a hard break.
    const lines = parent?.type.spec.code ? [text] : text.split('\n');
    // An empty line gives only its break, because ProseMirror refuses empty text nodes.
    const content = lines.flatMap((line, place) => [
      ...(place ? [schema.nodes.hardBreak.create()] : []),
      ...(line ? [schema.text(line, node.marks)] : []),
    ]);
    // The last change comes first, so the positions of those before it still hold.
    changes.unshift((transaction) =>
      transaction.replaceWith(position, position + node.nodeSize, content),
    );
  });
  if (!changes.length) return;
  for (const change of changes) change(tr);
  // With the cursor at the end, the search below wraps to the first blank left.
  editor.view.dispatch(tr.setSelection(Selection.atEnd(tr.doc)).scrollIntoView());
  selectBlank(editor);
}
