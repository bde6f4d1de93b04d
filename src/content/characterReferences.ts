import { decodeHTMLStrict } from 'entities/decode';

const known = new Map<string, string>();

function decodeInBrowser(reference: string): string {
  const page = new DOMParser().parseFromString(`<body>${reference}`, 'text/html');
  const text = page.body.textContent;
  // Some old names also count at the beginning of a longer word: `&notit;` is none.
  return text.length > 1 && text.endsWith(';') ? reference : text;
}

const decodeAllInBrowser = (text: string): string =>
  text.replace(/&(?:#\d+|#x[\da-f]+|[a-z][a-z\d]*);/gi, (reference) => {
    let character = known.get(reference);
    if (character === undefined) known.set(reference, (character = decodeInBrowser(reference)));
    return character;
  });

/**
 * Puts characters in place of their references, such as `&lt;` and `&#8364;`. A browser knows all names
 * itself, so the build leaves the table out that the service needs.
 */
export const decodeReferences =
  import.meta.env?.SSR === false ? decodeAllInBrowser : decodeHTMLStrict;
