import type { Token } from 'marked';
import { decodeMarkdownEntities } from '#content/htmlText.ts';

const CLOSING_SIGNS = /^[，。、；：！？）》】」』”’…,.;:!?)\]]+/;

/** The signs that a text begins with, and no line should. */
export const closingSigns = (token: Token | undefined) =>
  (token?.type === 'text' && CLOSING_SIGNS.exec(decodeMarkdownEntities(token.raw))?.[0]) || '';
