import type { WrongbookItem } from '#api/wrongbook.ts';
import { asRecord, isRecord, type UnknownRecord, withChanges } from '#base/records.ts';
import {
  getItemAnalysis,
  getItemAnswer,
  getItemQuestion,
  getItemStudentAnswer,
  getItemTags,
  getItemType,
} from '#wrongbook/record/item.ts';
import {
  formatChoiceOptions,
  getItemOptions,
  parseChoiceOptions,
} from '#wrongbook/record/options.ts';
import { type Language, stringifyValue } from '#wrongbook/record/values.ts';

type Shown = Pick<WrongbookItem, 'data' | 'meta'>;

/** What the editor shows of a mistake, as text. */
export interface ItemForm {
  question: string;
  options: string;
  studentAnswer: string;
  answer: string;
  analysis: string;
  /** Between commas. */
  tags: string;
  type: string;
}

export const emptyItemForm = (): ItemForm => ({
  question: '',
  options: '',
  studentAnswer: '',
  answer: '',
  analysis: '',
  tags: '',
  type: 'other',
});

export const buildItemEditForm = (item: Shown): ItemForm => ({
  question: getItemQuestion(item),
  options: formatChoiceOptions(getItemOptions(item)),
  studentAnswer: stringifyValue(getItemStudentAnswer(item)),
  answer: stringifyValue(getItemAnswer(item)),
  analysis: stringifyValue(getItemAnalysis(item)),
  tags: getItemTags(item).join(', '),
  type: getItemType(item),
});

/** What was changed in a form since it was `opened`, and all else as the mistake is `now`. */
export const layFormOver = (form: ItemForm, opened: Shown, now: Shown) =>
  withChanges(buildItemEditForm(now), form, buildItemEditForm(opened));

/** What a model has read out of a text, ready to be looked through. */
export function buildItemFormFromParsed(parsed: unknown): ItemForm | undefined {
  if (!isRecord(parsed)) return undefined;
  const item = { data: parsed };
  const listed = [parsed.tags, parsed.knowledge_points].flatMap((list) =>
    Array.isArray(list) ? list.map((entry) => stringifyValue(entry).trim()) : [],
  );
  const trimmed = (value: unknown) => stringifyValue(value).trim();
  return {
    question: trimmed(parsed.question ?? parsed.title),
    options: formatChoiceOptions(getItemOptions(item)),
    studentAnswer: trimmed(parsed.student_answer ?? parsed.user_answer ?? parsed.user_response),
    answer: trimmed(
      parsed.correct_answer ?? parsed.answer ?? parsed.solution ?? parsed.standard_answer,
    ),
    analysis: trimmed(parsed.analysis ?? parsed.explanation),
    tags: [...new Set(listed)].filter(Boolean).join(', '),
    type: getItemType(item),
  };
}

/**
 * The data to store. Whatever the form doesn't show stays as it was, and so does a box that nobody has
 * touched: its text says less than what is stored, such as an option of two lines.
 */
export function buildItemDataFromForm(
  form: ItemForm,
  known: Shown | undefined,
  labels: ReturnType<typeof formLabels>,
): UnknownRecord {
  const before = known && buildItemEditForm(known);
  const stored = asRecord(known?.data);
  const isChanged = (field: keyof ItemForm) => !before || form[field] !== before[field];
  const data: UnknownRecord = { ...stored };
  if (isChanged('question')) data.question = form.question.trim();
  if (isChanged('studentAnswer') || !form.studentAnswer.trim())
    data.student_answer = form.studentAnswer.trim() || labels.notRecorded;
  if (isChanged('answer')) data.answer = data.correct_answer = form.answer.trim();
  if (isChanged('analysis')) data.analysis = form.analysis.trim();
  if (isChanged('options')) data.options = parseChoiceOptions(form.options);
  if (isChanged('tags') || !form.tags.trim()) {
    const tags = form.tags.split(',').map((tag) => tag.trim());
    data.tags = tags.some(Boolean) ? tags.filter(Boolean) : [labels.manualEntry];
    const points = stored.knowledge_points ?? stored.knowledge;
    const hasPoints = Array.isArray(points) ? points.some(Boolean) : !!points;
    if (!hasPoints) data.knowledge_points = data.tags;
  }
  if (isChanged('type') || isChanged('options')) {
    data.type = getItemOptions({ data }).length ? 'choice' : form.type || 'other';
  }
  return data;
}

/** What stands in place of an answer and of tags that nobody has written. */
export const formLabels = ({ t }: Pick<Language, 't'>) => ({
  notRecorded: t('Not explicitly recorded'),
  manualEntry: t('Manual entry'),
});

/** What a mistake holds that somebody has written. */
export const WRONGBOOK_ITEM_SCHEMA = {
  type: 'object',
  properties: {
    question: { type: 'string', minLength: 1 },
    options: {
      type: 'array',
      items: {
        type: 'object',
        properties: { label: { type: 'string' }, text: { type: 'string' } },
      },
    },
    student_answer: { type: 'string', minLength: 1 },
    answer: { type: 'string', minLength: 1 },
    correct_answer: { type: 'string', minLength: 1 },
    analysis: { type: 'string' },
    knowledge_points: { type: 'array', items: { type: 'string' }, minItems: 1 },
    mistake_reason: { type: 'string' },
    tags: { type: 'array', items: { type: 'string' }, minItems: 1 },
    type: { type: 'string', enum: ['choice', 'blank', 'judge', 'short', 'other'] },
  },
  required: ['question', 'student_answer', 'answer', 'correct_answer', 'knowledge_points', 'tags'],
  additionalProperties: true,
};
