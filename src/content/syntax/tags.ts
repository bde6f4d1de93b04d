import type { MarkedExtension, Token, TokenizerAndRendererExtension, Tokens } from 'marked';
import { hasPartner, isPairTag, startsWithTag, tagAt } from '#content/htmlTags.ts';

const isWord = (source: string) => /^<\/?[a-z]/i.test(source) && !startsWithTag(source);

/**
 * "<div> 是块级标签" begins no block of HTML. A tag alone on its line does: it may stand around the blocks that
 * follow. Items of a list have no room for those.
 */
function speaksOfTag(source: string, inItem: boolean) {
  const tag = tagAt(source);
  if (!tag || !isPairTag(tag)) return false;
  const [block] = source.split(/\n[^\S\n]*\n/, 1);
  const isAlone = /^\s*(?:<|\n|$)/.test(block.slice(tag.length));
  return (inItem || !isAlone) && !hasPartner(tag, block);
}

/** Words between angle brackets are words, unless HTML knows them. `false` hands over to the lexer's rule. */
export const knownTags: MarkedExtension['tokenizer'] = {
  tag: (source) => (isWord(source) ? undefined : false),
  html(source) {
    const isText = isWord(source) || speaksOfTag(source, !this.lexer.state.top);
    return isText ? undefined : false;
  },
};

const opens = (token: Token, name: string) =>
  token.type === 'html' && token.raw.slice(1, name.length + 1).toLowerCase() === name;

/**
 * What stands around a line break that the text speaks of: "“<br>”表示什么", "<br> 标签". Between the lines of a table's
 * cell, the same words and marks may follow.
 */
const SPOKEN_OF: [before: RegExp, after: RegExp][] = [
  [/“$|^[^"]*"(?:[^"]*"[^"]*")*$/, /^[”"]/],
  [/(?:^|\s)$/, /^[^\S\n]*(?:标签|标记|元素|tags?\b|elements?\b)/],
  // "在HTML中，<br>标签的作用是（ ）"
  [/$/, /^(?:标签|标记)/],
];

const isSpokenOf = (said: Token[], next: string) =>
  SPOKEN_OF.some(
    ([before, after]) => after.test(next) && before.test(said.map(({ raw }) => raw).join('')),
  );

/** A tag without its partner is what the text speaks of: "请解释 <div> 标签". */
export const loneTag: TokenizerAndRendererExtension = {
  name: 'loneTag',
  level: 'inline',
  tokenizer(source, before): Tokens.Text | undefined {
    const raw = tagAt(source);
    if (!raw) return;
    if (/^<w?br\b/i.test(raw) && isSpokenOf(before, source.slice(raw.length)))
      return { type: 'text', raw, text: raw };
    if (!isPairTag(raw)) return;
    const ended = /^<\/(\w+)/.exec(raw)?.[1].toLowerCase();
    const isPaired = ended ? before.some((token) => opens(token, ended)) : hasPartner(raw, source);
    return isPaired ? undefined : { type: 'text', raw, text: raw };
  },
};

/** Files that a text refers to by token; see `replacePromptTokens`. */
const EMBED =
  /^<(?:video src="[^"<>]*\/resources\/[^"<>]*" controls><\/video>|file type="html" id="[\da-f-]+" \/>)/;

/** People who write a tag speak of it. */
export const tagsAsWritten: MarkedExtension['tokenizer'] = {
  tag(source) {
    const text = EMBED.exec(source)?.[0];
    if (!text) return undefined;
    return { type: 'html', raw: text, text, inLink: false, inRawBlock: false, block: false };
  },
  html: () => undefined,
};
