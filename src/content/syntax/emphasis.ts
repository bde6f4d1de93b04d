/*
 * Lets marked's own rule find emphasis, but only at signs that the masked text still shows.
 */
import { Tokenizer, type MarkedExtension } from 'marked';
import { CJK } from '#content/syntax/emphasisMask.ts';
import { within } from '#content/syntax/nesting.ts';

/** Emphasis as the masked text has it. */
export const emphasis: MarkedExtension['tokenizer'] = {
  emStrong(source, masked, previous = '') {
    // Both texts end together, so their lengths give the place of `source` within `masked`.
    if (masked[masked.length - source.length] !== source[0]) return undefined;
    const [stars] = /^\**/.exec(source)!;
    const next = source.slice(stars.length, stars.length + 2);
    const mayTouch = stars !== '' && CJK.test(previous + next);
    return within(() =>
      Tokenizer.prototype.emStrong.call(this, source, masked, mayTouch ? '' : previous),
    );
  },
};
