import type { PracticeItem } from '#api/learning/practice.ts';

export interface PracticeOption {
  label: string;
  text: string;
}

const LABELLED = /^([A-H])[.:、)\s]\s*(.*)$/is;
const letterAt = (place: number) => String.fromCharCode(65 + place);

/** The options of a question, each with a label of its own; none for a question answered by typing. */
export function normalizePracticeOptions(options: PracticeItem['options']): PracticeOption[] {
  if (!Array.isArray(options)) return [];
  const read = options.map((option, place) => {
    if (typeof option !== 'string') {
      const label = String(option.label || letterAt(place)).toUpperCase();
      return { label, text: String(option.text || option.label || '') };
    }
    const [, label, text] = LABELLED.exec(option) ?? [];
    return label ? { label: label.toUpperCase(), text } : { label: letterAt(place), text: option };
  });
  if (new Set(read.map(({ label }) => label)).size === read.length) return read;
  // "A dog", "A cat": what looked like a label is a word.
  return options.map((option, place) => ({
    label: letterAt(place),
    text: typeof option === 'string' ? option : read[place].text,
  }));
}
