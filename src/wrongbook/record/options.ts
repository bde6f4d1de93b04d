import type { WrongbookItem } from '#api/wrongbook.ts';
import { asRecord, isRecord, type UnknownRecord } from '#base/records.ts';
import { stringifyValue } from '#wrongbook/record/values.ts';

export interface ChoiceOption {
  label: string;
  text: string;
}

const letter = (index: number) => String.fromCharCode(65 + index);

/** "A. 3", "B)4", "一、正确" */
const PREFIX = /^([A-Za-z0-9一二三四五六七八九十]+)\s*[.．、):：]\s*(.+)$/s;

const firstPresent = (record: UnknownRecord, names: string[]) =>
  names.map((name) => record[name]).find((value) => value != null);

/** The options of a choice question, whichever way its source has written them. */
export function getItemOptions(
  item: Pick<WrongbookItem, 'data'> | null | undefined,
): ChoiceOption[] {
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
  return Object.entries(options).flatMap(([label, value]) => readOption({ label, text: value }, 0));
}

const readOptions = (entries: unknown[]) => entries.flatMap(readOption);

function readOption(entry: unknown, index: number): ChoiceOption[] {
  if (entry == null) return [];
  let [label, text] = ['', ''];
  if (isRecord(entry)) {
    label = stringifyValue(firstPresent(entry, ['label', 'key', 'id', 'option', 'name'])).trim();
    text = stringifyValue(
      firstPresent(entry, ['text', 'content', 'value', 'description', 'answer']),
    ).trim();
    if (!text) [label, text] = ['', label];
  } else text = stringifyValue(entry).trim();
  if (!text) return [];
  const written = label ? null : text.match(PREFIX);
  if (written) return [{ label: written[1], text: written[2] }];
  return [{ label: label || letter(index), text }];
}

/** The options that somebody has written, one in a line. */
export const parseChoiceOptions = (text: string): ChoiceOption[] =>
  readOptions(text.split(/\r?\n/));

/** The options as lines to edit. */
export const formatChoiceOptions = (options: Partial<ChoiceOption>[] | null): string =>
  (options ?? [])
    .map(({ label, text = '' }, index) => `${label || letter(index)}. ${text}`.trim())
    .join('\n');
