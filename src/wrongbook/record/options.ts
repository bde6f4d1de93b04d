/*
 * Reads the options of a choice question from a string, a list or a record into one list of labels
 * and texts, and turns such a list into lines for the editor and back. Each way in ends in
 * `readOptions`, which drops entries without text and finds a label for those that bring none.
 */
import type { WrongbookItem } from '#api/wrongbook.ts';
import { splitLabels } from '#base/optionLabels.ts';
import { asRecord, isRecord, type UnknownRecord } from '#base/records.ts';
import { stringifyValue } from '#wrongbook/record/values.ts';

export interface ChoiceOption {
  label: string;
  text: string;
}

const letter = (index: number) => String.fromCharCode(65 + index);

const firstPresent = (record: UnknownRecord, names: string[]) =>
  names.map((name) => record[name]).find((value) => value != null);

/** The options of a choice question, whichever way its source has written them. */
export function getItemOptions(
  item: Pick<WrongbookItem, 'data'> | null | undefined,
): ChoiceOption[] {
  // The first name that is present wins, even with an empty list: options cleared in the editor
  // are stored as `[]`, and an older `choices` must not bring them back.
  const options = firstPresent(asRecord(item?.data), [
    'options',
    'choice_options',
    'choices',
    'candidates',
    'candidate_answers',
  ]);
  if (typeof options === 'string') return readOptions(options.split(/\r?\n/));
  if (Array.isArray(options)) return readOptions(options);
  if (!isRecord(options)) return [];
  return readOptions(Object.entries(options).map(([label, value]) => ({ label, text: value })));
}

/** A missing option keeps its letter. */
function readOptions(entries: unknown[]): ChoiceOption[] {
  // The letter is given before empty entries are dropped: "Yes", "", "No" become A and C.
  const options = entries
    .map((entry, index) => ({ ...readOption(entry), place: letter(index) }))
    .filter(({ text }) => text);
  // Labels written into the texts are split off for all options together. The result follows the
  // filtered list, hence `at` below, and what it holds for an option overrides the letter of its
  // place.
  const bare = splitLabels(options.map(({ text }) => text));
  return options.map(({ place, label, text }, at) =>
    label ? { label, text } : { label: place, ...bare[at] },
  );
}

function readOption(entry: unknown): ChoiceOption {
  if (!isRecord(entry)) return { label: '', text: stringifyValue(entry).trim() };
  const read = (names: string[]) => stringifyValue(firstPresent(entry, names)).trim();
  const label = read(['label', 'key', 'id', 'option', 'name']);
  const text = read(['text', 'content', 'value', 'description', 'answer']);
  // An entry with nothing but a label has its label taken as the text: `{ name: 'Yes' }` is an
  // option "Yes" that still needs a letter.
  return text ? { label, text } : { label: '', text: label };
}

/** The options that somebody has written, one in a line. */
export const parseChoiceOptions = (text: string): ChoiceOption[] =>
  readOptions(text.split(/\r?\n/));

/** The options as lines to edit. */
export const formatChoiceOptions = (options: Partial<ChoiceOption>[] | null): string =>
  (options ?? [])
    .map(({ label, text = '' }, index) => `${label || letter(index)}. ${text}`.trim())
    .join('\n');
