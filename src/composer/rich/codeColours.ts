/*
 * Turns the highlighter's HTML into ranges and lays them as inline decorations over code blocks,
 * leaving the document itself untouched. Highlighters load per language on demand; until one is
 * there its blocks stay plain, and its arrival triggers a redraw.
 */
import { Extension } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { Plugin } from '@tiptap/pm/state';
import { Decoration, DecorationSet } from '@tiptap/pm/view';
import type { HLJSApi } from 'highlight.js';
import { highlightCode, loadHighlighter } from '#content/code/codeHighlight.ts';
import '#content/code/codeColours.css';

interface Colour {
  from: number;
  to: number;
  name: string;
}

/** The highlighter answers in HTML; here its colours lie over the text. */
function readColours(html: string): Colour[] {
  const colours: Colour[] = [];
  // Spans nest, so a closing tag ends the one opened last.
  const open: Omit<Colour, 'to'>[] = [];
  // Counts characters of the code, not of the HTML: an entity such as &lt; counts as one. For a
  // span around "if" at the start, the colour runs from 0 to 2.
  let at = 0;
  for (const [piece, name] of html.matchAll(/<span class="([^"]*)">|<\/span>|&[#\w]+;|[^<&]+/g)) {
    if (name !== undefined) open.push({ from: at, name });
    else if (piece === '</span>') colours.push({ ...open.pop()!, to: at });
    else at += piece.startsWith('&') ? 1 : piece.length;
  }
  return colours;
}

/** Colours the blocks of code. Each is coloured once for as long as it stays the same. */
export const CodeColours = Extension.create({
  name: 'codeColours',
  addProseMirrorPlugins() {
    // ProseMirror nodes are immutable: an edited block is a new node and misses the cache, while
    // the entry of the old one can be collected.
    const known = new WeakMap<Node, Colour[]>();
    const waiting = new Set<string>();
    const highlighters = new Map<string, HLJSApi>();

    const coloursOf = (block: Node): Colour[] => {
      const language: string = block.attrs.language ?? '';
      const highlighter = highlighters.get(language);
      if (!highlighter) {
        // Decorations are computed with each state, so this keeps one load per language. A failed
        // load leaves the set, and a later pass tries again.
        if (!waiting.has(language)) {
          waiting.add(language);
          void loadHighlighter(language).then(
            (loaded) => {
              // The empty transaction after this has the decorations computed again, now with
              // colours.
              highlighters.set(language, loaded);
              if (!this.editor.isDestroyed) this.editor.view.dispatch(this.editor.state.tr);
            },
            () => waiting.delete(language),
          );
        }
        return [];
      }
      const colours =
        known.get(block) ?? readColours(highlightCode(highlighter, block.textContent, language));
      known.set(block, colours);
      return colours;
    };

    return [
      new Plugin({
        props: {
          decorations({ doc }) {
            const marks: Decoration[] = [];
            doc.descendants((block, position) => {
              // Goes into lists and quotes, but not into the content of other text blocks. A
              // block's text begins one behind its position: in a block at 10, colours 0 to 2
              // cover 11 to 13.
              if (block.type.name !== 'codeBlock') return !block.isTextblock;
              for (const { from, to, name } of coloursOf(block))
                if (from < to)
                  marks.push(
                    Decoration.inline(position + 1 + from, position + 1 + to, { class: name }),
                  );
              return false;
            });
            return marks.length ? DecorationSet.create(doc, marks) : null;
          },
        },
      }),
    ];
  },
});
