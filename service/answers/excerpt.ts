import type { Part } from '../base/passages.ts';
import { PORTION } from '../base/portions.ts';
import { wordsOf } from '../base/textIndex.ts';

/** Stands for what a model isn't given of a text. */
export const GAP = '[…]';

/** So many passages at most stand under the answer. */
const MOST_NAMED = 8;

/** What a model reads of a text for one question. */
export interface Excerpt {
  text: string;
  /** What says most about the question, or else how the text begins. */
  passages: Part[];
  /** The text is too long to be read whole. */
  isCut: boolean;
}

/**
 * All of a text if it is short. Of a long one its beginning, what is closest to the question and to the one before,
 * which it may go back to, and from the beginning on as much as still fits.
 */
export function excerptOf(
  text: string,
  parts: Part[],
  [question = '', earlier = '']: string[],
  limit = PORTION,
): Excerpt {
  const { order, closeness } = byCloseness(parts, question);
  const isCut = text.length > limit;
  const wanted = new Set([
    ...upTo(limit / 4, parts),
    ...upTo(limit / 2, order),
    ...upTo(limit / 4, byCloseness(parts, earlier).order),
    ...order,
  ]);
  const taken = new Set(isCut ? upTo(limit, [...wanted]) : parts);
  const [closest, ...next] = order.filter((part) => taken.has(part)).slice(0, MOST_NAMED);
  const half = (closeness.get(closest) ?? 0) / 2;
  const passages = closest ? [closest, ...next.filter((part) => closeness.get(part)! > half)] : [];
  if (!isCut) return { text: text.trim(), passages, isCut };

  const read = parts.flatMap((part, at) => {
    if (taken.has(part)) return part.text;
    return !at || taken.has(parts[at - 1]) ? GAP : [];
  });
  return { text: read.join('\n\n'), passages, isCut };
}

const upTo = (room: number, parts: Part[]) =>
  parts.filter(({ text }) => (room -= text.length) >= 0);

/** Words that few parts hold say most. Parts that have none of them keep their order. */
function byCloseness(parts: Part[], question: string) {
  const said = parts.map(({ text }) => text.normalize('NFKC').toLowerCase());
  const closeness = new Map(parts.map((part) => [part, 0]));
  for (const word of new Set(wordsOf(question).slice(0, 100))) {
    const holding = parts.filter((_, at) => said[at].includes(word));
    const weight = Math.log(parts.length / holding.length);
    for (const part of holding) closeness.set(part, closeness.get(part)! + weight);
  }
  const order = parts.toSorted((one, other) => closeness.get(other)! - closeness.get(one)!);
  return { order, closeness };
}
