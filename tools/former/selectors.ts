/** The parts between commas that stand in no brackets. */
export function splitList(list: string) {
  const parts = [''];
  let depth = 0;
  for (const letter of list) {
    if (letter === '(') depth += 1;
    if (letter === ')') depth -= 1;
    if (letter === ',' && !depth) parts.push('');
    else parts[parts.length - 1] += letter;
  }
  return parts.map((part) => part.trim());
}

function closingOf(text: string, inner: number) {
  let end = inner;
  for (let depth = 1; depth && end < text.length; end++)
    depth += text[end] === '(' ? 1 : text[end] === ')' ? -1 : 0;
  return end;
}

/** Replaces each call of a function, the inner ones first. `opening` finds its name and the bracket. */
export function replaceCalls(
  text: string,
  opening: RegExp,
  replace: (args: string[]) => string,
): string {
  const found = opening.exec(text);
  if (!found) return text;
  const inner = found.index + found[0].length;
  const end = closingOf(text, inner);
  const args = splitList(replaceCalls(text.slice(inner, end - 1), opening, replace));
  return (
    text.slice(0, found.index) + replace(args) + replaceCalls(text.slice(end), opening, replace)
  );
}

/** The selectors that one with `:is()` or `:where()` stands for. */
function expand(selector: string): string[] {
  const found = /:(?:is|where)\(/.exec(selector);
  if (!found) return [selector];
  const before = selector.slice(0, found.index);
  const inner = found.index + found[0].length;
  const end = closingOf(selector, inner);
  // The name of an element stands first.
  const join = (choice: string) =>
    /^[a-z]/i.test(choice) ? before.replace(/[^\s>+~]*$/, (own) => choice + own) : before + choice;
  return splitList(selector.slice(inner, end - 1)).flatMap((choice) =>
    expand(join(choice) + selector.slice(end)),
  );
}

/** Writes a selector without `:is()`, `:where()` and lists in `:not()`. */
export function translateSelector(selector: string) {
  const plain = replaceCalls(selector, /:not\(/, (list) =>
    list
      .flatMap(expand)
      // Who stands within something could not be left out.
      .filter((one) => !/[\s>+~]/.test(one.replace(/\[.*?\]/g, '')))
      .map((one) => `:not(${one})`)
      .join(''),
  );
  return splitList(plain)
    .flatMap(expand)
    .join(', ')
    .replace(/:focus-visible/g, '.focus-visible');
}

const translated = new Map<string, string>();

/** Lets scripts look for elements in today's words. */
export function translateQueries() {
  const translate = (selector: string) => {
    let known = translated.get(selector);
    if (known === undefined)
      translated.set(selector, (known = translateSelector(String(selector))));
    return known;
  };
  const places: [object, string[]][] = [
    [Element.prototype, ['matches', 'closest', 'querySelector', 'querySelectorAll']],
    [Document.prototype, ['querySelector', 'querySelectorAll']],
    [DocumentFragment.prototype, ['querySelector', 'querySelectorAll']],
  ];
  for (const [owner, names] of places as [
    Record<string, (selector: string) => unknown>,
    string[],
  ][])
    for (const name of names) {
      const query = owner[name];
      owner[name] = function (selector) {
        return query.call(this, translate(selector));
      };
    }
}
