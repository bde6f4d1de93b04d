/*
 * Turns options given as strings or objects into pairs of label and text. Labels that came with
 * the options are kept while they differ from each other; otherwise all are lettered by place.
 */
import type { PracticeItem } from '#api/learning/practice.ts';
import { splitLabels } from '#base/optionLabels.ts';

export interface PracticeOption {
  label: string;
  text: string;
}

const letterAt = (place: number) => String.fromCharCode(65 + place);

/** The options of a question, each with a label of its own; none for a question answered by typing. */
export function normalizePracticeOptions(options: PracticeItem['options']): PracticeOption[] {
  if (!Array.isArray(options)) return [];
  const texts = options.map((option) =>
    typeof option === 'string' ? option : String(option.text || option.label || ''),
  );
  // Used for string options only; objects keep their text as it is.
  const bare = splitLabels(texts);
  const read = options.map((option, place) =>
    typeof option === 'string'
      ? { label: letterAt(place), text: bare[place].text }
      : { label: String(option.label || letterAt(place)).toUpperCase(), text: texts[place] },
  );
  // One clash letters all anew: `b`, no label and `d` read as B, B, D and become A, B, C.
  if (new Set(read.map(({ label }) => label)).size === read.length) return read;
  return read.map(({ text }, place) => ({ label: letterAt(place), text }));
}
