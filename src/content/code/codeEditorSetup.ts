/*
 * Supplies the extensions of a CodeMirror editor for code blocks and works out the single
 * replacement that turns one text into another. Grammars sit in a table of loaders that import on
 * demand, so loadEditorLanguage is asynchronous while editorSetup and editorTheme return at once.
 * Colours come from CSS variables, which leaves editorTheme only the dark flag to set.
 */
import { closeBrackets, closeBracketsKeymap } from '@codemirror/autocomplete';
import { defaultKeymap, history, historyKeymap, indentWithTab } from '@codemirror/commands';
import {
  bracketMatching,
  HighlightStyle,
  indentOnInput,
  indentUnit,
  syntaxHighlighting,
  type LanguageSupport,
} from '@codemirror/language';
import type { Extension } from '@codemirror/state';
import { drawSelection, EditorView, keymap, placeholder } from '@codemirror/view';
import { tags } from '@lezer/highlight';
import { normalizeCodeLanguage } from '#content/code/codeHighlight.ts';

/**
 * Returns a loader, not a language: the import runs only when the inner function is called, so
 * building the table below fetches no grammar.
 */
const javascript = (options: { jsx?: boolean; typescript?: boolean }) => async () =>
  (await import('@codemirror/lang-javascript')).javascript(options);
const html = async () => (await import('@codemirror/lang-html')).html();
const css = async () => (await import('@codemirror/lang-css')).css();

/**
 * Names must be lower case, since lookup follows normalizeCodeLanguage. A name repeated in a later
 * row would win, because the Map keeps the last entry.
 */
const LANGUAGES: [names: string[], load: () => Promise<LanguageSupport>][] = [
  [['js', 'javascript', 'jsx'], javascript({ jsx: true })],
  [['ts', 'typescript', 'tsx'], javascript({ jsx: true, typescript: true })],
  [['json'], async () => (await import('@codemirror/lang-json')).json()],
  [['python', 'py'], async () => (await import('@codemirror/lang-python')).python()],
  [['html', 'xml'], html],
  [['css', 'scss', 'less'], css],
  [['markdown', 'md'], async () => (await import('@codemirror/lang-markdown')).markdown()],
  [['sql'], async () => (await import('@codemirror/lang-sql')).sql()],
  [['hcl', 'tf'], async () => (await import('codemirror-lang-hcl')).hcl()],
  [['elixir', 'ex', 'exs'], async () => (await import('codemirror-lang-elixir')).elixir()],
];

/** Language support by the name after the fence. */
export const CODE_EDITOR_LANGUAGES = new Map(
  LANGUAGES.flatMap(([names, load]) => names.map((name) => [name, load])),
);

/**
 * A fence word like "Language-TS {1-3}" is looked up as "ts". An unknown or empty name finds no
 * loader and gives an empty extension, so the code is edited as plain text; a failed import
 * rejects.
 */
export const loadEditorLanguage = async (name: string): Promise<Extension> =>
  (await CODE_EDITOR_LANGUAGES.get(normalizeCodeLanguage(name))?.()) ?? [];

/** The colours of code as it is read, so that a block looks the same while it is edited. */
const colours = HighlightStyle.define([
  { tag: [tags.keyword, tags.operatorKeyword, tags.modifier], color: 'var(--tn-code-keyword)' },
  { tag: [tags.string, tags.regexp, tags.attributeValue], color: 'var(--tn-code-string)' },
  { tag: [tags.number, tags.bool, tags.null, tags.atom], color: 'var(--tn-code-number)' },
  {
    tag: [
      tags.function(tags.variableName),
      tags.className,
      tags.tagName,
      tags.definition(tags.name),
    ],
    color: 'var(--tn-code-title)',
  },
  { tag: tags.comment, color: 'var(--tn-code-comment)' },
]);

/**
 * The focused selection is spelled out as a full path because CodeMirror's own rule for it is that
 * specific and would beat a shorter selector.
 */
const look = EditorView.theme({
  '&': { color: 'var(--tn-code-text)', backgroundColor: 'transparent' },
  '&.cm-focused': { outline: 'none' },
  '.cm-scroller': { font: 'inherit', overflowX: 'auto' },
  '.cm-content': { padding: '0', caretColor: 'var(--tn-text)' },
  '.cm-line': { padding: '0' },
  '.cm-cursor': { borderLeftColor: 'var(--tn-text)' },
  '.cm-placeholder': { color: 'var(--tn-text-faint)' },
  '&.cm-focused > .cm-scroller > .cm-selectionLayer .cm-selectionBackground, .cm-selectionBackground':
    { background: 'color-mix(in srgb, var(--tn-accent) 26%, transparent)' },
});

/**
 * closeBracketsKeymap comes first so that Backspace inside an empty pair removes both brackets
 * before defaultKeymap handles the key. indentWithTab makes Tab indent instead of moving the
 * focus.
 */
export const editorSetup = (emptyText: string): Extension => [
  history(),
  drawSelection(),
  indentOnInput(),
  bracketMatching(),
  closeBrackets(),
  syntaxHighlighting(colours),
  keymap.of([...closeBracketsKeymap, ...defaultKeymap, ...historyKeymap, indentWithTab]),
  indentUnit.of('    '),
  placeholder(emptyText),
  look,
];

/** The colours are tokens; the editor itself only needs to know which way its own parts contrast. */
export const editorTheme = (isDark: boolean): Extension => EditorView.darkTheme.of(isDark);

/** The one piece in which two texts differ. */
export function singleChange(before: string, after: string) {
  const most = Math.min(before.length, after.length);
  let from = 0;
  while (from < most && before[from] === after[from]) from += 1;
  let end = 0;
  // Limited to what the start scan left over, so the two never overlap: for "aa" to "aaa", from is
  // 2 and nothing remains to compare. Without the limit, to would become 0 and lie before from.
  while (end < most - from && before.at(-1 - end) === after.at(-1 - end)) end += 1;
  // from and to count in the old text, while the insert is cut from the new one. Equal texts give
  // an empty range at their end and an empty insert.
  return { from, to: before.length - end, insert: after.slice(from, after.length - end) };
}
