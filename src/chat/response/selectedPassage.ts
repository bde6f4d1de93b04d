import { smallFigures } from '#documents/smallFigures.ts';

/** A selection inside one of these leaves it out, and rows, lines and steps fall apart without it. */
const FORMS = 'table, thead, tbody, tr, ol, ul, pre, [role=math]';
/** Words from within one of these stand by themselves. */
const PLACES = 'td, th, li';
const BUTTONS = '.tn-code-block-toolbar-actions, .tn-markdown-table-actions';

/**
 * A copy of what the reader has selected. Formulas, sources and notes stand in it as they are written:
 * drawn ones fall apart into single signs, and a square becomes a 2.
 */
export function copySelectedPassage(selection: Selection): HTMLElement {
  const range = selection.getRangeAt(0);
  const copy = document.createElement('div');
  copy.append(range.cloneContents());

  const { commonAncestorContainer: common } = range;
  let around = common instanceof Element ? common : common.parentElement;
  for (; around && !around.matches(PLACES); around = around.parentElement) {
    if (!around.matches(FORMS)) continue;
    const form = around.cloneNode() as Element;
    form.append(...copy.childNodes);
    copy.append(form);
  }

  for (const buttons of copy.querySelectorAll(BUTTONS)) buttons.remove();
  for (const formula of copy.querySelectorAll('[role=math]')) {
    const sign = formula.matches('.tn-katex-inline') ? '$' : '$$';
    formula.replaceWith(`${sign}${formula.ariaLabel}${sign}`);
  }
  for (const mark of copy.querySelectorAll<HTMLElement>('[data-markdown]'))
    mark.replaceWith(mark.dataset.markdown!);
  for (const note of copy.querySelectorAll('.footnote-ref'))
    note.replaceWith(`[^${note.textContent}]`);
  return copy;
}

/** Words and notes read well beside others, 5th, F浮; figures would become part of a number. */
const WORDS = /^(?:\p{Script=Han}|\p{L}{2}|[[(（])/u;

function writtenInLine({ localName: name, textContent: text }: Element) {
  const figures = `${name === 'sup' ? '^' : '_'}{${text.replaceAll('−', '-')}}`;
  return smallFigures(figures, WORDS.test(text) ? text : `<${name}>${text}</${name}>`);
}

/** The same as text, line by line as it is read. */
export function selectedText(selection = getSelection()): string {
  if (!selection?.rangeCount) return '';
  const copy = copySelectedPassage(selection);
  // Its pieces are blocks of their own, and each would add a line.
  for (const code of copy.querySelectorAll('pre')) code.replaceChildren(code.textContent);
  for (const part of copy.querySelectorAll('sup, sub')) part.replaceWith(writtenInLine(part));
  // Only what stands on the page has lines.
  document.body.append(copy);
  const text = copy.innerText.replace(/^\n+|\s+$/g, '');
  copy.remove();
  return text;
}
