import { Extension } from '@tiptap/core';
import { type EditorState, Plugin, PluginKey } from '@tiptap/pm/state';
import { Decoration, DecorationSet, type EditorView } from '@tiptap/pm/view';

/** Gives what may follow a text, or nothing. */
export type Complete = (text: string) => Promise<string | null>;

const PAUSE = 1000;
/** How far a finger moves to the right, in pixels, to accept. */
const SWIPE = 50;

/** The words that may follow, or null. Any change, also of the cursor alone, drops them. */
const key = new PluginKey<string | null>('aiAutocompletion');

/** The text of the paragraph whose end the cursor stands at. */
function unfinishedText({ selection }: EditorState): string {
  const { parent, parentOffset } = selection.$from;
  const isAtEnd = selection.empty && parentOffset === parent.content.size;
  return isAtEnd && parent.type.name === 'paragraph' ? parent.textContent : '';
}

/**
 * After a pause at the end of a paragraph, shows how it may go on. Tab or a swipe to the right accepts.
 * The words stand beside the text until then, and are never part of it.
 */
export function aiAutocompletion(complete: Complete) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let asking = false;
  let touch: Touch | undefined;

  async function suggest(view: EditorView) {
    if (view.isDestroyed || view.composing || asking) return;
    const { state } = view;
    const text = unfinishedText(state);
    if (!text.trim()) return;
    asking = true;
    const words = await complete(text).catch(() => null);
    asking = false;
    if (words?.trim() && !view.isDestroyed && view.state === state)
      view.dispatch(state.tr.setMeta(key, words));
  }

  function accept(view: EditorView): boolean {
    const words = key.getState(view.state);
    if (words) view.dispatch(view.state.tr.insertText(words).scrollIntoView());
    return Boolean(words);
  }

  return Extension.create({
    name: 'aiAutocompletion',
    addProseMirrorPlugins: () => [
      new Plugin<string | null>({
        key,
        state: {
          init: () => null,
          apply: (transaction) => transaction.getMeta(key) ?? null,
        },
        view: () => ({
          update(view, { doc }) {
            if (view.state.doc.eq(doc)) return;
            clearTimeout(timer);
            if (view.hasFocus()) timer = setTimeout(() => void suggest(view), PAUSE);
          },
          destroy: () => clearTimeout(timer),
        }),
        props: {
          decorations(state) {
            const words = key.getState(state);
            if (!words) return null;
            const { $from } = state.selection;
            const attributes = { class: 'ai-autocompletion', 'data-suggestion': words };
            return DecorationSet.create(state.doc, [
              Decoration.node($from.before(), $from.after(), attributes),
            ]);
          },
          handleKeyDown: (view, { key: name, shiftKey }) =>
            name === 'Tab' && !shiftKey && accept(view),
          handleDOMEvents: {
            mouseup(view) {
              clearTimeout(timer);
              if (key.getState(view.state)) view.dispatch(view.state.tr);
            },
            touchstart: (_, { touches }) => void ([touch] = touches),
            touchend(view, event) {
              const [end] = event.changedTouches;
              if (!touch || !end) return false;
              const across = end.clientX - touch.clientX;
              const isSwipe = across > SWIPE && across > Math.abs(end.clientY - touch.clientY);
              if (!isSwipe || !accept(view)) return false;
              event.preventDefault();
              return true;
            },
          },
        },
      }),
    ],
  });
}
