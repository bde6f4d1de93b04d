import { Tokenizer, type MarkedExtension } from 'marked';

/** Signs that stand deeper than anyone nests quotes, lists and emphasis were held down, and are text. */
const DEEPEST = 16;
let depth = 0;

export function within<Token>(read: () => Token): Token | undefined {
  if (depth === DEEPEST) return undefined;
  depth += 1;
  try {
    return read();
  } finally {
    depth -= 1;
  }
}

export const nesting: MarkedExtension['tokenizer'] = {
  blockquote(source) {
    return within(() => Tokenizer.prototype.blockquote.call(this, source));
  },
  list(source) {
    return within(() => Tokenizer.prototype.list.call(this, source));
  },
};
