import type { WrongbookItem } from '#api/wrongbook.ts';
import { asRecord, isRecord } from '#base/records.ts';
import { textKeys } from '#base/textKey.ts';
import { type Language, stringifyValue } from '#wrongbook/record/values.ts';

// Mistakes come from exams, homework, files, chats and hands, each with names of its own for the same
// thing. Whoever shows one reads it here.

type Item = Partial<Pick<WrongbookItem, 'data' | 'meta' | 'source_file_id'>> | null | undefined;

const dataOf = (item: Item) => asRecord(item?.data);
const metaOf = (item: Item) => asRecord(item?.meta);
const firstFilled = (...values: unknown[]) => values.find(Boolean);
const firstPresent = (...values: unknown[]) => values.find((value) => value != null);

/** The question as text, empty where there is none. Some sources keep it as a record with a `text`. */
export function getItemQuestion(item: Item): string {
  const { question, title, name } = dataOf(item);
  const text = isRecord(question) && 'text' in question ? question.text : question;
  return stringifyValue(firstFilled(text, title, name));
}

/** What a mistake is called: its question, else its place in the list, counted from 0. */
export const getItemTitle = (item: Item, index: number, { t }: Language) =>
  getItemQuestion(item) || t('Mistake {{number}}', { number: index + 1 });

export function getItemStudentAnswer(item: Item): unknown {
  const { student_answer, user_answer, user_response } = dataOf(item);
  return firstFilled(student_answer, user_answer, user_response) ?? '';
}

export function getItemAnswer(item: Item): unknown {
  const { correct_answer, answer, solution } = dataOf(item);
  return firstFilled(correct_answer, answer, solution) ?? '';
}

export function getItemAnalysis(item: Item): unknown {
  const { analysis, explanation } = dataOf(item);
  return firstFilled(analysis, explanation) ?? '';
}

export function getItemMistakeReason(item: Item): string {
  const { mistake_reason, error_reason } = dataOf(item);
  return stringifyValue(firstFilled(mistake_reason, error_reason));
}

function textsIn(list: unknown, separator: string | RegExp): string[] | undefined {
  if (Array.isArray(list)) return list.filter(Boolean).map(stringifyValue);
  if (typeof list !== 'string') return undefined;
  const parts = list.split(separator).map((part) => part.trim());
  return parts.filter(Boolean);
}

export function getItemKnowledgePoints(item: Item): string[] {
  const { knowledge_points, knowledge } = dataOf(item);
  return textsIn(firstPresent(knowledge_points, knowledge), /[,，、\n]/) ?? [];
}

/** Where nobody has set tags, the knowledge points serve as such. */
export const getItemTags = (item: Item): string[] =>
  textsIn(dataOf(item).tags, ',') ?? getItemKnowledgePoints(item);

export function getItemSubject(item: Item): string {
  const { subject, discipline, course_subject } = dataOf(item);
  const named = firstFilled(subject, discipline, course_subject, metaOf(item).subject);
  const text = typeof named === 'string' ? named.trim() : '';
  return text || getItemKnowledgePoints(item)[0] || getItemTags(item)[0] || '';
}

/** As it is stored: "choice", "blank", "judge", "short", "other" or a word of the source's own. */
export const getItemType = (item: Item): string =>
  String(firstFilled(dataOf(item).type, metaOf(item).type, 'other'));

/** The types that a filter and the editor offer. */
export const ITEM_TYPES = textKeys({
  choice: 'Multiple Choice',
  blank: 'Fill in the Blank',
  judge: 'True or False',
  short: 'Short Answer',
  other: 'Other',
});
const TYPE_LABELS: Record<string, string> = textKeys({ ...ITEM_TYPES, other: 'Mixed Question' });

export const getItemTypeLabel = (item: Item, { t }: Language) =>
  t(TYPE_LABELS[getItemType(item).toLowerCase()] ?? TYPE_LABELS.other);

export const getItemSourceChatId = (item: Item): string =>
  stringifyValue(
    firstFilled(dataOf(item).source_chat_id, metaOf(item).source_chat_id, metaOf(item).chat_id),
  );

export const getItemSourceChatTitle = (item: Item): string =>
  stringifyValue(firstFilled(dataOf(item).source_chat_title, metaOf(item).source_chat_title));

export const SOURCES = textKeys({
  chat: 'Archived Chat',
  file: 'Material File',
  manual: 'Manual Entry',
  exam: 'Exam',
  homework: 'Homework',
  quiz: 'Quiz',
  practice: 'Practice',
  unknown: 'Unknown Source',
});
export type SourceKind = keyof typeof SOURCES;
/** Work that collects its mistakes by itself. */
const COLLECTING = ['exam', 'homework', 'quiz', 'practice'] as const;

export function getItemSourceKind(item: Item): SourceKind {
  const { source, source_type } = metaOf(item);
  const data = dataOf(item);
  const word = String(firstPresent(source, source_type, data.source_type, '')).toLowerCase();
  if (getItemSourceChatId(item) || getItemSourceChatTitle(item) || word.includes('chat'))
    return 'chat';
  // A photo of homework is homework first.
  const work = COLLECTING.find((kind) => word.includes(kind));
  if (work) return work;
  if (item?.source_file_id || data.source_file_id || word.includes('file')) return 'file';
  return word.includes('manual') ? 'manual' : 'unknown';
}

const SHOWN = new Set(
  `question title name options choice_options choices candidates candidate_answers student_answer
  user_answer user_response answer solution correct_answer analysis explanation tags knowledge_points
  knowledge mistake_reason error_reason type difficulty source_chat_id source_chat_title
  source_message_ids confidence question_hash model_id subject discipline course_subject`.split(
    /\s+/,
  ),
);

/** What a source has added of its own. */
export const getItemExtraFields = (item: Item): [string, unknown][] =>
  Object.entries(dataOf(item)).filter(([key, value]) => !SHOWN.has(key) && value !== '');
