const known = new Map<string, string>();

/** A browser has the table of all names already: this reads `&alpha;` as it does on any page. */
function decode(reference: string): string {
  const page = new DOMParser().parseFromString(`<body>${reference}`, 'text/html');
  const text = page.body.textContent;
  // Some old names also count at the beginning of a longer word: `&notit;` is none.
  return text.length > 1 && text.endsWith(';') ? reference : text;
}

/** Puts characters in place of their references, such as `&lt;` and `&#8364;`. */
export const decodeReferences = (text: string): string =>
  text.replace(/&(?:#\d+|#x[\da-f]+|[a-z][a-z\d]*);/gi, (reference) => {
    let character = known.get(reference);
    if (character === undefined) known.set(reference, (character = decode(reference)));
    return character;
  });
