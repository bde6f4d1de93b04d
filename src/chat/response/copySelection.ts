import { copySelectedPassage, selectedText } from '#chat/response/selectedPassage.ts';

/** Tables as other programs take them over well. */
const TABLE = { borderCollapse: 'collapse', width: 'auto', tableLayout: 'auto' };
const HEAD = { whiteSpace: 'nowrap', padding: '4px 8px' };

/** Puts what the reader selected in an answer into the clipboard, fit for a text document. */
export function copySelection(event: ClipboardEvent) {
  const { target, clipboardData } = event;
  const selection = getSelection();
  // Fields and editors know better what was selected in them.
  const isField = target instanceof Element && target.closest('input, textarea, [contenteditable]');
  if (isField || !clipboardData || !selection?.rangeCount || selection.isCollapsed) return;

  const copy = copySelectedPassage(selection);
  for (const table of copy.querySelectorAll('table')) Object.assign(table.style, TABLE);
  for (const cell of copy.querySelectorAll('th')) Object.assign(cell.style, HEAD);
  clipboardData.setData('text/html', copy.innerHTML);
  clipboardData.setData('text/plain', selectedText(selection));
  event.preventDefault();
}
