/*
 * Puts a handle into each list item and lets a pointer drag move the item elsewhere in the
 * document. A press on a handle selects the item and sets listeners on the window. Pointer moves
 * store a target in the plugin state, from which the decorations mark the place. On release that
 * stored target, not a fresh measurement, decides what `moveListItem` is asked to do. The shared
 * `stop` is set while a press is going on; release, cancel, Escape, a new press and the end of the
 * plugin view all finish the drag through it.
 */
import { Extension } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { NodeSelection, Plugin, PluginKey } from '@tiptap/pm/state';
import { Decoration, DecorationSet, type EditorView } from '@tiptap/pm/view';
import { on } from 'svelte/events';
import { ITEMS, moveListItem } from '#composer/rich/moveListItem.ts';

type Mode = 'before' | 'after' | 'into' | 'outdent';
/**
 * Positions right before and right after the target item. They hold only for the document they
 * were measured in, so the plugin state forgets them when the text changes.
 */
interface Drop {
  start: number;
  end: number;
  mode: Mode;
}

/** Pixels of travel before a press becomes a drag. */
const START = 2;
/** Pixels from the item's leading edge: from here on the dragged item comes below it, up to there beside it. */
const INTO = 28;
const OUTDENT = 10;
const GHOST_LENGTH = 80;

const key = new PluginKey<Drop | null>('tarnisListPointerDrag');

/** Every item of a list can be taken by its handle to another place. */
export function listItemDragHandle(labels: { title: string; label: string }) {
  /** Ends the drag that is going on. */
  let stop: (() => void) | null = null;
  // Kept by the identity of the document, which ProseMirror never alters in place. Pointer moves
  // change only the plugin state, so they reuse this set instead of walking the document again.
  let handles: { doc: Node; set: DecorationSet } | undefined;

  function drawHandle(): HTMLElement {
    const handle = document.createElement('span');
    handle.className = 'tn-list-handle';
    handle.contentEditable = 'false';
    handle.role = 'button';
    handle.title = labels.title;
    handle.ariaLabel = labels.label;
    handle.textContent = '⋮⋮';
    return handle;
  }

  function handlesOf(doc: Node): DecorationSet {
    if (handles?.doc === doc) return handles.set;
    const marks: Decoration[] = [];
    doc.descendants((node, position) => {
      // Returning nothing lets the walk go on into the children, so items of nested lists are
      // found too; `false` would skip them.
      if (!ITEMS.includes(node.type.name)) return;
      const end = position + node.nodeSize;
      // The widget sits one position inside the item. `press` relies on that twice: it finds the
      // item's element around the handle, and it subtracts one to get back to where the item
      // begins.
      marks.push(
        Decoration.node(position, end, { class: 'tn-list-item' }),
        Decoration.widget(position + 1, drawHandle, { side: -1, ignoreSelection: true }),
      );
    });
    const set = DecorationSet.create(doc, marks);
    handles = { doc, set };
    return set;
  }

  /** The item under the pointer, and where beside it the dragged one would go. */
  function dropAt(view: EditorView, { clientX: left, clientY: top }: PointerEvent): Drop | null {
    const place = view.posAtCoords({ left, top });
    if (!place) return null;
    const $place = view.state.doc.resolve(place.pos);
    let { depth } = $place;
    // Climbs from the innermost node, so a nested item wins over the one around it. Depth 0 is the
    // document itself and means that no item is there.
    while (depth && !ITEMS.includes($place.node(depth).type.name)) depth -= 1;
    const element = depth ? view.nodeDOM($place.before(depth)) : null;
    if (!(element instanceof HTMLElement)) return null;
    const box = element.getBoundingClientRect();
    const isLeftToRight = getComputedStyle(element).direction !== 'rtl';
    const inward = isLeftToRight ? left - box.left : box.right - left;
    const half: Mode = top < box.top + box.height / 2 ? 'before' : 'after';
    // With a left edge at 100, a pointer at 105 is 5 inward and gives 'outdent', 120 gives
    // 'before' or 'after' by height, and 130 gives 'into'.
    const mode = inward <= OUTDENT ? 'outdent' : inward >= INTO ? 'into' : half;
    return { start: $place.before(depth), end: $place.after(depth), mode };
  }

  // Gives the position where the item begins after the move, or undefined when it can't stand
  // there. The moved item is left selected, which nesting it afterwards depends on.
  function drop(view: EditorView, from: number, { start, end, mode }: Drop) {
    const moved = moveListItem(view.state, from, mode === 'before' ? start : end);
    if (!moved) return;
    const { tr, at } = moved;
    view.dispatch(tr.setSelection(NodeSelection.create(tr.doc, at)).scrollIntoView());
    return at;
  }

  return Extension.create({
    name: 'listItemDragHandle',
    addProseMirrorPlugins() {
      const { editor } = this;

      function press(view: EditorView, event: PointerEvent): boolean {
        const handle = (event.target as Element).closest('.tn-list-handle');
        const item = handle?.closest('.tn-list-item');
        if (!handle || !item || event.button) return false;
        event.preventDefault();
        stop?.();
        const from = view.posAtDOM(handle, 0) - 1;
        view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, from)));

        const ghost = document.createElement('div');
        const { left, top, width } = item.getBoundingClientRect();
        const text = view.state.doc.nodeAt(from)!.textContent.trim();
        ghost.className = 'tn-list-ghost';
        ghost.textContent = text.slice(0, GHOST_LENGTH) || '…';
        Object.assign(ghost.style, { left: `${left}px`, top: `${top}px`, width: `${width}px` });
        document.body.append(ghost);

        let isDragging = false;
        // The target is wrapped in an object, so that clearing it with null still differs from a
        // transaction that says nothing about it.
        const show = (target: Drop | null) => view.dispatch(view.state.tr.setMeta(key, { target }));
        const releases = [
          on(window, 'pointermove', (move) => {
            const [x, y] = [move.clientX - event.clientX, move.clientY - event.clientY];
            isDragging ||= Math.hypot(x, y) > START;
            ghost.style.translate = `${Math.round(x)}px ${Math.round(y)}px`;
            // `dropAt` builds a new object each time, so the two are compared by their content.
            // Without that each small move would dispatch a transaction.
            const [shown, target] = [key.getState(view.state), dropAt(view, move)];
            if (isDragging && JSON.stringify(target) !== JSON.stringify(shown)) show(target);
          }),
          on(window, 'pointerup', () => {
            // Has to be read before `stop`, which sets the stored target to null.
            const target = key.getState(view.state);
            stop?.();
            const at = isDragging && target ? drop(view, from, target) : undefined;
            if (at === undefined || !target) return;
            // Read anew from the moved item, since a list of another kind turns it into that
            // list's kind of item.
            const kind = view.state.doc.nodeAt(at)!.type.name;
            if (target.mode === 'into') editor.chain().focus().sinkListItem(kind).run();
            else view.focus();
          }),
          on(window, 'pointercancel', () => stop?.()),
        ];
        stop = () => {
          stop = null;
          for (const release of releases) release();
          ghost.remove();
          if (!view.isDestroyed) show(null);
        };
        return true;
      }

      return [
        new Plugin<Drop | null>({
          key,
          state: {
            init: () => null,
            apply: (transaction, shown) => {
              const change = transaction.getMeta(key) as { target: Drop | null } | undefined;
              // A text change without a new target drops the old one, whose positions may no
              // longer fit.
              return change ? change.target : transaction.docChanged ? null : shown;
            },
          },
          view: () => ({ destroy: () => stop?.() }),
          props: {
            decorations(state) {
              const target = key.getState(state);
              const set = handlesOf(state.doc);
              if (!target) return set;
              const mark = { class: `tn-drop-${target.mode}` };
              // `add` gives a new set and leaves the cached one without the mark of this target.
              return set.add(state.doc, [Decoration.node(target.start, target.end, mark)]);
            },
            handleDOMEvents: { pointerdown: press },
            handleKeyDown(_, event) {
              // Escape is taken only during a press. Ending it clears the target, so the item
              // stays where it was.
              if (event.key !== 'Escape' || !stop) return false;
              stop();
              return true;
            },
          },
        }),
      ];
    },
  });
}
