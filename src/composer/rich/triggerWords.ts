import { Extension } from '@tiptap/core';
import { type EditorState, Plugin } from '@tiptap/pm/state';
import { Decoration, DecorationSet, type EditorView } from '@tiptap/pm/view';
import type { TriggerMenu } from '#composer/rich/triggerMenu.svelte.ts';

/** No blank stands before a word in Chinese, but "a@b.example" and "C#" begin none, nor does the end of "#话题#". */
const wordsBehind = (chars: string[]) =>
  new RegExp(
    `(?<![\\w.${chars.join('')}-]|#[^\\s#]+)([${chars.join('')}])([^\\s${chars.join('')}]*)$`,
  );

/** Tells the menu of the word at the cursor. */
export function triggerWords(menu: TriggerMenu) {
  const pattern = wordsBehind(menu.chars);
  /** Where a word begins whose list was closed. */
  let closedAt: number | null = null;

  function find({ selection }: EditorState) {
    const { parent, parentOffset, pos } = selection.$from;
    if (!selection.empty || parent.type.spec.code) return null;
    const match = pattern.exec(parent.textBetween(0, parentOffset, undefined, ' '));
    if (!match) return null;
    const [word, char, query] = match;
    return { char, query, from: pos - word.length, to: pos };
  }

  function tell(view: EditorView) {
    // Until a Chinese word is complete, its letters are nothing to look for.
    if (view.composing || view.isDestroyed) return;
    const word = view.hasFocus() ? find(view.state) : null;
    if (word?.from !== closedAt) closedAt = null;
    const next = closedAt === null ? word : null;
    // An editor that leaves the page tells of it in the middle of an update, when no state may be set.
    if (next !== menu.word) menu.word = next;
  }

  return Extension.create({
    name: 'triggerWords',
    addProseMirrorPlugins: () => [
      new Plugin({
        view(view) {
          menu.connect({
            place: () => view.coordsAtPos(menu.word?.from ?? 0),
            remove() {
              if (menu.word) view.dispatch(view.state.tr.delete(menu.word.from, menu.word.to));
              view.focus();
            },
            close() {
              closedAt = menu.word?.from ?? null;
              menu.word = null;
            },
          });
          return { update: tell };
        },
        props: {
          decorations(state) {
            const word = find(state);
            const mark = word && Decoration.inline(word.from, word.to, { class: 'tn-trigger' });
            return mark && DecorationSet.create(state.doc, [mark]);
          },
          handleDOMEvents: {
            compositionend: (view) => void setTimeout(() => tell(view)),
            blur: (view) => void setTimeout(() => tell(view)),
            focus: (view) => void setTimeout(() => tell(view)),
          },
        },
      }),
    ],
  });
}
