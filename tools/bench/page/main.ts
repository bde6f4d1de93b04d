/*
 * Gives the page a global `bench` object, through which the measuring program makes texts, shows
 * them on a stage and times the work. One text and one stage are shared by all its methods.
 * `prepare` must come before `timed`, and `stream` before `flush`, which continues the text and
 * stage that `stream` left. Showing goes through the mounted component, while `lex` touches no
 * stage.
 */
import '#styles/app.css';
import { mount, unmount } from 'svelte';
import { loadHighlighter } from '#content/code/codeHighlight.ts';
import { getMarkdownTokens } from '#content/lexer.ts';
import { loadMathRenderer } from '#content/math/mathRenderer.ts';
import { longCode, longMath, longProse } from '#gallery/contentSamples.ts';
import StageView from './Stage.svelte';

const target = document.querySelector('main')!;
const nextFrame = () => new Promise(requestAnimationFrame);

/** Texts that say something else each time, so that nothing is remembered from the last. */
let edition = 0;
const kinds = {
  prose: (length: number) => longProse(length),
  formulas: (length: number) => longMath(length),
  // The fence is never closed, as in a block of code that is still arriving.
  code: (length: number) => `\`\`\`python\n${longCode(length)}`,
};
export type TextKind = keyof typeof kinds;

function newText(kind: TextKind, length: number) {
  edition += 1;
  // In the seventh edition `x_{1}` becomes `x_{7,1}`, so single formulas differ too, not just the
  // first line. The cut comes last because these additions lengthen the text.
  return `${edition}\n\n${kinds[kind](length)}`.replace(/x_\{/g, `x_{${edition},`).slice(0, length);
}

let text = '';
interface Stage {
  show: (text: string, done: boolean) => void;
}
let stage: Stage | undefined;

const bench = {
  async load() {
    await Promise.all([loadMathRenderer(), loadHighlighter('python')]);
    // Repeated lexing lets the engine optimise the code before anything is timed.
    for (let run = 0; run < 10; run++) getMarkdownTokens(newText('formulas', 30_000));
  },
  /** Makes the text that the next call works on. */
  prepare(kind: TextKind, length: number) {
    bench.clear();
    text = newText(kind, length);
  },
  timed(act: 'lex' | 'firstScreen') {
    const start = performance.now();
    bench[act]();
    return performance.now() - start;
  },
  clear() {
    if (stage) void unmount(stage);
    stage = undefined;
  },
  /** Lets a text arrive up to a length. */
  async stream(kind: TextKind, length: number) {
    // The spare 10,000 characters are for `flush`: its 30 steps of 60 need 1,800 beyond the
    // length.
    bench.prepare(kind, length + 10_000);
    stage = mount(StageView, { target }) as unknown as Stage;
    for (let end = 0; end < length; end += 400) {
      stage!.show(text.slice(0, end), false);
      await nextFrame();
    }
    window.scrollTo(0, document.body.scrollHeight);
    // Lets delayed work from streaming end, so that it does not count toward the flushes.
    await new Promise((resolve) => setTimeout(resolve, 400));
  },
  async flush(from: number, flushes: number) {
    for (let flush = 1; flush <= flushes; flush++) {
      stage!.show(text.slice(0, from + flush * 60), false);
      // The first callback still comes before the new text is drawn; the second comes after it.
      await nextFrame();
      await nextFrame();
    }
  },
  lex() {
    getMarkdownTokens(text);
  },
  /** Puts all that can be seen of a finished text on the page. */
  firstScreen() {
    stage = mount(StageView, { target }) as unknown as Stage;
    stage!.show(text, true);
    // Reading the height forces the layout now, so that `timed` includes it.
    void document.body.offsetHeight;
  },
  formulas: () => ({
    all: document.querySelectorAll('[role=math]').length,
    drawn: document.querySelectorAll('[role=math] .katex-html').length,
  }),
};
export type Bench = typeof bench;

// Names in a module are not global, and code evaluated from outside finds only what is on
// `window`.
Object.assign(window, { bench });
