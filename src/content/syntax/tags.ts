import type { MarkedExtension } from 'marked';
import { startsWithTag } from '#content/htmlTags.ts';

const isWord = (source: string) => /^<\/?[a-z]/i.test(source) && !startsWithTag(source);

/** Words between angle brackets are words, unless HTML knows them. `false` hands over to the lexer's rule. */
export const knownTags: MarkedExtension['tokenizer'] = {
  tag: (source) => (isWord(source) ? undefined : false),
  html: (source) => (isWord(source) ? undefined : false),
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
