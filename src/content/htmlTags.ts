/** What counts as HTML in a text. `vector<int>` and "x<y and y>z" are words, and read as written. */

const LINE =
  'a abbr b bdi bdo big cite code data del dfn em font i img input ins kbd label mark q rp rt ruby s ' +
  'samp small span strike strong sub sup time tt u var wbr';
const BLOCK =
  'address article aside blockquote body br button caption center col colgroup dd details dialog div dl ' +
  'dt fieldset figcaption figure footer form h1 h2 h3 h4 h5 h6 header hr html legend li main menu nav ol ' +
  'optgroup option p picture pre section select summary table tbody td textarea tfoot th thead title tr ul';

const REST =
  'audio base canvas embed file head iframe image link math meta noscript object param script source ' +
  'status style svg template think thinking thought track video';

/** "x<b and c>d" is no tag either: few attributes go without a value. */
const ATTRIBUTE =
  '[\\w:@.-]+\\s*=\\s*(?:"[^"]*"|\'[^\']*\'|[^\\s"\'=<>`]+)|' +
  '(?:open|controls|checked|disabled|hidden|reversed|selected|autoplay|loop|muted|allowfullscreen|async|defer)(?=[\\s/>])';
const names = `${LINE} ${BLOCK} ${REST}`.split(' ');
const TAG_START = new RegExp(`^</?(?:${names.join('|')})(?:\\s+(?:${ATTRIBUTE}))*\\s*/?>`, 'i');

export const startsWithTag = (text: string) => TAG_START.test(text);

/** The tag that begins the text. */
export const tagAt = (text: string) => (text[0] === '<' ? TAG_START.exec(text)?.[0] : undefined);

/** What shows something by itself, and the thoughts of models, which show nothing. */
const SINGLE =
  /^<(?:w?br\b|\/?th(?:ink(?:ing)?|ought)\b|(?:img|video|audio|iframe|source|file|status)\s[^>]*=)/i;

/** Whether the tag says something only together with another one. */
export const isPairTag = (tag: string) => !SINGLE.test(tag);

/** Whether the element that a tag opens ends somewhere in the text. */
export function hasPartner(tag: string, text: string) {
  const name = /^<(\w+)/.exec(tag)?.[1];
  return name !== undefined && new RegExp(`</${name}\\s*>`, 'i').test(text);
}

/** What other systems put around every text, what Markdown has no sign for, and what models hide. */
const MEANT = 'p|div|span|u|ins|mark|kbd|sub|sup|details|think|thinking|thought';
const SPOKEN = new RegExp(
  `^\\s*<(?:/?[a-z]\\w*\\s*/?>|(?!(?:${MEANT})\\b)([a-z]\\w*)(?:\\s[^<>]*)?>[^<\\n]+</\\1>)\\s*$`,
  'i',
);

/** An answer or an option that is nothing but a tag, or words in one, speaks of it: "<br>", "<b>重点</b>". */
export const isSpokenTag = (text: string) => SPOKEN.test(text);

/** Whether a text that ends within angle brackets may go on as a tag. */
export function mayBecomeTag(text: string): boolean {
  const [, name, rest] = /^<\/?([a-z][a-z\d]*)([^<>]*)$/i.exec(text) ?? [];
  if (!name) return /^<\/?$/.test(text);
  const begun = name.toLowerCase();
  return rest
    ? names.includes(begun) && /^\s[\s\w:@."'=/-]*/.test(rest)
    : names.some((known) => known.startsWith(begun));
}

const inLine = new Set(LINE.split(' '));
const single = new Set('br col hr img input wbr'.split(' '));
const known = new Set(`${LINE} ${BLOCK}`.split(' '));
const TAG = /<\/?([a-z][a-z\d]*)(?=[\s/>])[^<>]*>/gi;

/** "10<sup>8</sup>" is "10^8", as in formulas; the ending of "5<sup>th</sup>" needs no sign. */
export const raised = (text: string) =>
  /^(?:[-+−]?\d+[-+−]?|[a-z])$/i.test(text) ? `^${text}` : text;

/** What a reader sees of a tag. */
export const textOfTag = (tag: string) =>
  inLine.has(/\w+/.exec(tag)?.[0].toLowerCase() ?? '') ? '' : '\n';

/** The text without its tags. One without its partner is what it speaks of: "请解释 <div> 标签". */
export function dropTags(text: string): string {
  if (!text.includes('<')) return text;
  const closed = new Set(
    Array.from(text.matchAll(/<\/(\w+)\s*>/g), ([, name]) => name.toLowerCase()),
  );
  return text
    .replace(/<sup>([^<]*)<\/sup>/gi, (_, inside: string) => raised(inside))
    .replace(TAG, (tag, written: string) => {
      const name = written.toLowerCase();
      const isRead = !known.has(name) || (!single.has(name) && !closed.has(name));
      return isRead ? tag : textOfTag(tag);
    });
}
