import { createHash, randomUUID } from 'node:crypto';
import type { Context } from 'hono';
import { getItemOptions } from '#wrongbook/record/options.ts';
import { isRecord, type Json, now, speaksChinese } from '../base/http.ts';
import { deletedUser } from '../people/accounts.ts';
import type { Platform } from '../platform.ts';
import type { Mistake, Notebook, Person } from '../records.ts';
import { reviewed } from './spacing.ts';

/** A mistake as its source knows it: `data` holds the question and its answers, `meta` where it is from. */
export interface FiledMistake {
  data: Json;
  meta?: Json;
  schema?: Json;
  source_file_id?: string | null;
}

/**
 * Files mistakes in a notebook. What is in it already stays as it is, and is named as a duplicate. A notebook
 * shows the latest first: the first question of a paper is filed last, to stand above the others.
 */
export function fileMistakes(platform: Platform, notebook: Notebook, list: FiledMistake[]) {
  const created: Mistake[] = [];
  const duplicates: Mistake[] = [];
  platform.store.together(() => {
    for (const mistake of list.toReversed()) {
      const known = knownMistake(platform, notebook, mistake.data);
      if (known) duplicates.unshift(known);
      else created.unshift(addMistake(platform, notebook, mistake));
    }
  });
  return { created, duplicates };
}

/** The mistake in a notebook that asks the same. */
export function knownMistake({ mistakes }: Platform, { id }: Notebook, data: Json) {
  const known_by = questionKey(data);
  return known_by ? mistakes.find({ notebook_id: id, known_by }) : undefined;
}

/** In earlier releases mistakes were known by another key, which took some questions for the same. */
export function renewKeys({ mistakes, store }: Platform) {
  const old: (Mistake & { question_key?: string })[] = mistakes.all({ known_by: undefined });
  store.together(() => {
    for (const { question_key: _old, ...mistake } of old)
      mistakes.put({ ...mistake, known_by: questionKey(mistake.data) });
  });
}

/**
 * Files what somebody got wrong by itself, where they haven't switched that off. What they had mastered before `at` comes
 * up again; that is no review, so the time of the last one stays.
 */
export function collectMistakes(
  platform: Platform,
  person: Person,
  list: FiledMistake[],
  at = now(),
) {
  if (person.collects_mistakes === false || !list.length) return { created: [], duplicates: [] };
  const filed = fileMistakes(platform, defaultNotebook(platform, person), list);
  for (const { id, review } of filed.duplicates) {
    if (review?.status !== 'mastered' || Number(review.reviewed_at) > at) continue;
    const { reviewed_at } = review;
    platform.mistakes.change(id, { review: { ...reviewed(review, 'again'), reviewed_at } });
  }
  return filed;
}

export function addMistake(
  { mistakes, notebooks }: Platform,
  { id, owner }: Notebook,
  { data, meta = {}, schema = {}, source_file_id = null }: FiledMistake,
): Mistake {
  const created_at = now();
  notebooks.change(id, { updated_at: created_at });
  return mistakes.put({
    id: randomUUID(),
    owner,
    notebook_id: id,
    source_file_id,
    known_by: questionKey(data),
    schema,
    // Papers and quizzes have another word for it.
    data: data.type === 'true_false' ? { ...data, type: 'judge' } : data,
    meta,
    review: null,
    feedback: [],
    created_at,
    updated_at: created_at,
  });
}

/** The notebook that takes what is filed without naming one. */
export function defaultNotebook(platform: Platform, person: Person): Notebook {
  const known = notebooksOf(platform, person)[0];
  return (
    known ??
    newNotebook(platform, person, {
      name: '错题本',
      description: '自动收集的错题与复习记录',
      description_code: 'auto_collect',
      is_default: true,
    })
  );
}

/** The default one first, then those that were last used. */
export const notebooksOf = ({ notebooks }: Platform, { id }: Person) =>
  notebooks
    .all({ owner: id })
    .toSorted(
      (one, other) =>
        Number(other.is_default) - Number(one.is_default) || other.updated_at - one.updated_at,
    );

export function newNotebook(
  { notebooks }: Platform,
  { id }: Person,
  fields: Pick<Notebook, 'name' | 'description' | 'description_code' | 'is_default'>,
): Notebook {
  const created_at = now();
  return notebooks.put({
    id: randomUUID(),
    owner: id,
    folder_id: null,
    file_ids: [],
    created_at,
    updated_at: created_at,
    ...fields,
  });
}

/** The question as its source calls it; some keep it as a record with a `text`. */
export function questionOf(data: Json): string {
  const question = data.question || data.title || data.name;
  return flatText(isRecord(question) ? question.text : question);
}

/**
 * The same for the same question, however its source writes blanks, punctuation and the labels of the
 * options. The options count, since many questions begin alike. Empty for a mistake without a question.
 */
export function questionKey(data: Json): string {
  const question = essenceOf(questionOf(data));
  if (!question) return '';
  const text = [question, ...optionsOf(data).map(essenceOf)].join('|');
  return createHash('sha256').update(text).digest('base64url').slice(0, 22);
}

/** What there is to choose from, without the letters before it. */
export const optionsOf = (data: Json): string[] => getItemOptions({ data }).map(({ text }) => text);

/** The right answer. An option's own letter names it, also where the one before was not legible. */
export function answerOf(data: Json): string {
  const named = [data.correct_answer, data.answer, data.solution].map(flatText).find(Boolean) ?? '';
  const options = getItemOptions({ data });
  if (options.some(({ text }) => text === named.trim())) return named;
  const letter = named.replaceAll(/[\s()（）.．、:：]/g, '').toUpperCase();
  return options.find(({ label }) => label.toUpperCase() === letter)?.text ?? named;
}

/**
 * A question without what says nothing: blanks, gaps, quotes, stops beside Chinese words. Within a formula each sign
 * counts, and so does the blank between two figures: 3.7 is not 37, x' not x, and 1 2/3 not 12/3.
 */
const essenceOf = (text: string) =>
  text
    .normalize('NFKC')
    .toLowerCase()
    .replace(/[‘’′]/g, "'")
    .replaceAll('、', ',')
    .replaceAll('。', '.')
    .replace(/["“”?_]+/g, '')
    .replace(/\s+/g, ' ')
    .replace(/\( ?\)/g, '')
    .replace(/ (?!\d)|(?<!\d) /g, '')
    .replace(/[.,:;](?=$|[\p{Script=Han}.,:;!])|(?<=^|\p{Script=Han})(?:[,:;!']|\.(?!\d))/gu, '');

const flatText = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : '';

/** A teacher's note outlives the teacher's account. */
export const describedNotes = (c: Context, notes: Json[]) =>
  notes.map((note) =>
    note.teacher_id ? note : { ...note, teacher_name: deletedUser(speaksChinese(c)) },
  );

/** A mistake as pages read it: its review and its teachers' notes stand among its `meta`. */
export const describedMistake = (
  c: Context,
  { review, feedback, known_by: _key, ...mistake }: Mistake,
) => ({
  ...mistake,
  meta: {
    ...mistake.meta,
    ...(review && { review_state: reviewOf({ id: mistake.id, review }) }),
    ...(feedback.length && { teacher_feedback: describedNotes(c, feedback) }),
  },
});

export const reviewOf = ({ id, review }: Pick<Mistake, 'id' | 'review'>) => ({
  item_id: id,
  status: review?.status ?? 'new',
  due_at: review?.due_at ?? null,
  reviewed_at: review?.reviewed_at ?? null,
});
