import { Fragment, type Node, type NodeType, type Schema } from '@tiptap/pm/model';
import type { EditorState, Transaction } from '@tiptap/pm/state';

const LISTS = ['bulletList', 'orderedList', 'taskList'];
export const ITEMS = ['listItem', 'taskItem'];

const itemTypeOf = (schema: Schema, list: NodeType) =>
  schema.nodes[list.name === 'taskList' ? 'taskItem' : 'listItem'];

/** The item as one of another list, and so are the lists inside it. */
function convert(item: Node, list: NodeType): Node {
  const type = itemTypeOf(item.type.schema, list);
  const content: Node[] = [];
  item.forEach((child) => {
    if (!LISTS.includes(child.type.name)) content.push(child);
    else
      content.push(
        list.create(
          null,
          child.children.map((inner) => convert(inner, list)),
        ),
      );
  });
  // Whether it is done only a task knows.
  return type.create(type === item.type ? item.attrs : null, content);
}

/**
 * Moves the item that begins at `from` to another place, which may lie in a list of another kind. Gives
 * where it begins then, or null when it can't stand there.
 */
export function moveListItem(
  { doc, tr }: EditorState,
  from: number,
  to: number,
): { tr: Transaction; at: number } | null {
  const item = doc.nodeAt(from);
  if (!item || !ITEMS.includes(item.type.name)) return null;
  if (to >= from && to <= from + item.nodeSize) return { tr, at: from };

  const $from = doc.resolve(from);
  const former = $from.parent;
  // A list doesn't stay without its last item.
  if (former.childCount === 1) tr.delete($from.before(), $from.after());
  else tr.delete(from, from + item.nodeSize);

  const at = tr.mapping.map(to);
  const $at = tr.doc.resolve(at);
  const isList = LISTS.includes($at.parent.type.name);
  const content = isList
    ? convert(item, $at.parent.type)
    : former.type.create(null, Fragment.from(item));
  if (!$at.parent.canReplaceWith($at.index(), $at.index(), content.type)) return null;
  return { tr: tr.insert(at, content), at: isList ? at : at + 1 };
}
