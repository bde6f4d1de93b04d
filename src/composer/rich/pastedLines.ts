const BLOCK = /^(?:DIV|P|PRE|[OU]L|TABLE|H[1-6]|BLOCKQUOTE)$/;
const BLOCK_OR_GAP = new RegExp(`${BLOCK.source}|^BR$`);
const AROUND_LINE = /^(?:DIV|P|SPAN|FONT)$/;

/** The line that a break alone makes up, as mails write an empty one; else the break. */
function lineOf(gap: Element): Element {
  const around = gap.parentElement!;
  const isAlone = around.children.length === 1 && !around.textContent.trim();
  return isAlone && AROUND_LINE.test(around.nodeName) ? lineOf(around) : gap;
}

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
  // Between two blocks a break is one empty line; as part of a line it would be two.
  for (const gap of body.querySelectorAll('br')) {
    const line = lineOf(gap);
    const [above, below] = [gap.previousSibling?.nodeName, gap.nextSibling?.nodeName];
    if (line !== gap || (above && below && BLOCK.test(above) && BLOCK_OR_GAP.test(below)))
      line.replaceWith(document.createElement('p'));
  }
  return body.innerHTML;
}
