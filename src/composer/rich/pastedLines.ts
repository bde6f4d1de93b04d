const BLOCK = /^(?:DIV|P|PRE|[OU]L|TABLE|H[1-6]|BLOCKQUOTE)$/;
const BLOCK_OR_GAP = new RegExp(`${BLOCK.source}|^BR$`);

/** Keeps the lines of a copied text, whatever stands around and between them. */
export function keepLines(html: string): string {
  if (!/<(?:table|br)\b/i.test(html)) return html;
  const { body } = new DOMParser().parseFromString(html, 'text/html');
  // One cell is no table: spreadsheets copy it so, and documents frame a text with it.
  for (const table of [...body.querySelectorAll('table')].toReversed()) {
    const [cell, another] = table.querySelectorAll('td, th');
    if (!cell || another) continue;
    const text = document.createElement('div');
    text.append(...cell.childNodes);
    table.replaceWith(text);
  }
  // Mails write an empty line as a block that a break alone fills.
  for (const line of body.querySelectorAll('div, p')) {
    if (!line.textContent.trim() && line.querySelectorAll('br, img').length === 1)
      line.replaceWith(document.createElement('p'));
  }
  // Between two blocks a break is one empty line; as part of a line it would be two.
  for (const gap of body.querySelectorAll('br')) {
    const [above, below] = [gap.previousSibling?.nodeName, gap.nextSibling?.nodeName];
    if (above && below && BLOCK.test(above) && BLOCK_OR_GAP.test(below))
      gap.replaceWith(document.createElement('p'));
  }
  return body.innerHTML;
}
