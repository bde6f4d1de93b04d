/**
 * A copy of what the reader has selected. Formulas stand in it as they are written: drawn ones fall
 * apart into single signs, and a square becomes a 2.
 */
export function copySelectedPassage(selection: Selection): HTMLElement {
  const copy = document.createElement('div');
  copy.append(selection.getRangeAt(0).cloneContents());
  for (const formula of copy.querySelectorAll('[role=math]')) {
    const sign = formula.matches('.tn-katex-inline') ? '$' : '$$';
    formula.replaceWith(`${sign}${formula.ariaLabel}${sign}`);
  }
  return copy;
}

/** The same as text, line by line as it is read. */
export function selectedText(selection = getSelection()): string {
  if (!selection?.rangeCount) return '';
  const copy = copySelectedPassage(selection);
  // Only what stands on the page has lines.
  document.body.append(copy);
  const text = copy.innerText.trim();
  copy.remove();
  return text;
}
