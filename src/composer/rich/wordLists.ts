/** Word processors copy lists as lines with a bullet or number in front: here they are lists again. */
export function restoreWordLists(html: string): string {
  if (!html.includes('mso-list')) return html;
  const { body } = new DOMParser().parseFromString(html, 'text/html');
  /** The lists around the last item, the outermost first. */
  let open: Element[] = [];
  for (const line of body.querySelectorAll('p[style*="mso-list"]')) {
    const level = Number(/level(\d)/.exec(line.getAttribute('style')!)?.[1] ?? 1);
    const marker = line.querySelector('[style*="mso-list:Ignore" i]');
    const isNumbered = /^\s*(?:[(（]?[\da-z一二三四五六七八九十]{1,4}[.)）．、]|[①-⑳])/i.test(
      marker?.textContent ?? '',
    );
    marker?.remove();
    if (line.previousElementSibling !== open[0]) open = [];
    open.length = Math.min(open.length, level);
    if (open.length < level) {
      const list = document.createElement(isNumbered ? 'ol' : 'ul');
      if (open.length) open.at(-1)!.lastElementChild!.append(list);
      else line.before(list);
      open.push(list);
    }
    const item = document.createElement('li');
    open.at(-1)!.append(item);
    item.append(line);
  }
  return body.innerHTML;
}
