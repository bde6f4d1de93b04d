/*
 * Turns loose input into exam questions and settings of a fixed shape. Questions come from a form,
 * from the mistakes in a notebook or from generated material, and all of them pass through
 * readExamQuestion, which gives out ids, limits points and sets the time of change. writePaper
 * picks the source for a new paper. The readers for questions, settings and policy take an
 * optional known value and fall back to it field by field, so a form may send just what changed.
 */
import { randomUUID } from 'node:crypto';
import type { Context } from 'hono';
import { type Json, now, recordOf, refuse, textOf, type Visit } from '../base/http.ts';
import { mayUse, mine, permitted } from '../people/access.ts';
import type { Platform } from '../platform.ts';
import type { Exam, ExamQuestion, Notebook } from '../records.ts';
import { withRenamedOptions } from './examAttempts.ts';
import { answerOf, optionsOf, questionKey, questionOf } from './mistakes.ts';
import { makeQuestions, materialOf, wishesOf } from './questions.ts';
import { knowledgePointsOf } from './report.ts';

/**
 * Limits what is drawn from a notebook. Generated papers aren't cut to it here.
 */
const LONGEST_PAPER = 100;
/**
 * A type that isn't listed is worth 5 wherever this is read.
 */
const POINTS: Record<string, number> = { short: 10 };
const TYPES = ['choice', 'true_false', 'blank', 'short'];

/**
 * Blank entries go, so later ones move up: ["A", " ", "B"] becomes ["A", "B"]. Anything but an
 * array gives an empty list.
 */
const textsIn = (list: unknown) =>
  (Array.isArray(list) ? list : []).map((text) => textOf(text).trim()).filter(Boolean);

/** A question as a form sends it. Fields that it doesn't name stay as they are. */
export function readExamQuestion(body: Json, known?: ExamQuestion): ExamQuestion {
  // Leaving a field out keeps the old text, while sending an empty one clears it.
  const text = (name: 'question' | 'answer' | 'analysis') =>
    body[name] === undefined ? (known?.[name] ?? '') : textOf(body[name]).trim();
  const list = (name: 'options' | 'knowledge_points') =>
    body[name] === undefined ? (known?.[name] ?? []) : textsIn(body[name]);
  // Null counts as not sent and keeps the old points. Text that is no number, like "abc", and
  // negative values end as 0, even where the question had points before.
  const points = Number(body.points ?? known?.points);
  const question = {
    id: known?.id ?? randomUUID(),
    type: TYPES.includes(textOf(body.type)) ? textOf(body.type) : (known?.type ?? 'short'),
    question: text('question'),
    options: list('options'),
    answer: text('answer'),
    analysis: text('analysis'),
    points: Number.isFinite(points) ? Math.max(0, points) : 0,
    knowledge_points: list('knowledge_points'),
    updated_at: now(),
  };
  return known ? withRenamedOptions(known, question) : question;
}

/** The mistakes of a notebook as questions, without those that the paper has already. */
export function questionsFromNotebook(
  { mistakes }: Platform,
  { id }: Notebook,
  count: number,
  known: ExamQuestion[] = [],
  kinds = TYPES,
): ExamQuestion[] {
  // These keys are compared directly with known_by of a mistake, so questionKey has to build both
  // in the same way.
  const asked = new Set(known.map(({ question, options }) => questionKey({ question, options })));
  const found: ExamQuestion[] = [];
  for (const { data, known_by } of mistakes.all({ notebook_id: id }, { latest: 'created_at' })) {
    // A count of 0 or NaN asks for 1 question, 2.6 for 3 and 500 for 100. Mistakes that are
    // skipped below don't use up the count.
    if (found.length >= Math.min(LONGEST_PAPER, Math.max(1, Math.round(count) || 1))) break;
    const question = questionOf(data);
    const answer = answerOf(data);
    if (!question || !answer || asked.has(known_by)) continue;
    const options = optionsOf(data);
    const said = textOf(data.type) === 'judge' ? 'true_false' : textOf(data.type);
    // An unknown type is settled by the options: with some it is a choice, without any a short
    // answer, worth 10.
    const type = TYPES.includes(said) ? said : options.length ? 'choice' : 'short';
    if (!kinds.includes(type)) continue;
    // Noted only once the type fits, so a mistake of an unwanted type doesn't block a later one
    // with the same key.
    asked.add(known_by);
    const analysis = textOf(data.analysis) || textOf(data.explanation);
    const fields = { type, question, options, answer, analysis, points: POINTS[type] ?? 5 };
    found.push(readExamQuestion({ ...fields, knowledge_points: knowledgePointsOf(data) }));
  }
  return found;
}

/** The questions of a new paper, from a notebook, a knowledge base or a text. */
export async function writePaper(platform: Platform, c: Context<Visit>, form: Json) {
  const { knowledgeBases, notebooks } = platform;
  const wishes = wishesOf(form);
  if (form.source_type === 'wrongbook') {
    if (!form.wrongbook_id) refuse(c, 400, '请选择错题本。', 'Please choose a wrongbook.');
    const notebook = mine(c, notebooks, textOf(form.wrongbook_id));
    const found = questionsFromNotebook(platform, notebook, wishes.count, [], wishes.kinds);
    // Fewer questions than asked for still make a paper. Only an empty result is refused.
    if (found.length) return found;
    refuse(
      c,
      422,
      '这个错题本里没有这些题型的题目，请换一个错题本或题型。',
      'This wrongbook has no questions of these types. Choose another wrongbook or other types.',
    );
  }
  if (form.source_type === 'knowledge' && !form.knowledge_id) {
    refuse(c, 400, '请选择知识库。', 'Please choose a knowledge base.');
  }
  // Any other source_type, or none, means the text in the form.
  const text =
    form.source_type === 'knowledge'
      ? materialOf(platform, permitted(c, knowledgeBases, mayUse, textOf(form.knowledge_id)))
      : textOf(form.source_text);
  const made = await makeQuestions(platform, c, text, wishes, textOf(form.model_id));
  // Points come after the spread, so the table here wins over points that a generated question
  // brings along.
  return made.map((question) =>
    readExamQuestion({ ...question, points: POINTS[question.type] ?? 5 }),
  );
}

/**
 * The names here are also the full list of flags that readPolicy passes on; others in a form are
 * dropped.
 */
const FLAGS = {
  prevent_copy_paste: true,
  record_tab_hidden: true,
  record_window_blur: true,
  fullscreen_required: false,
  autosave_required: true,
  warn_before_submit: true,
};

/** What the form doesn't name stays as it is. */
export function readPolicy(given: Json, known: Json = {}): Json {
  // Only real booleans count: the string "false" leaves the known value in place.
  const flags = Object.entries(FLAGS).map(([name, usual]) => [
    name,
    typeof given[name] === 'boolean' ? given[name] : (known[name] ?? usual),
  ]);
  // Without any value it is 5. 2.7 becomes 2, while -1 and "abc" become 0.
  const most = Number(given.max_warning_events ?? known.max_warning_events ?? 5);
  return { ...Object.fromEntries(flags), max_warning_events: most >= 0 ? Math.floor(most) : 0 };
}

/** When and how a class sits a paper. Fields that the form doesn't name stay as they are. */
export function readSettings(form: Json, known: Exam['settings'] = {}): Json {
  // Null, 0 or an empty text removes a time, and endOf then sees no limit from it. Only a field
  // left out keeps the old one.
  const time = (name: string) => {
    if (form[name] === undefined) return known[name] ?? null;
    return Number(form[name]) > 0 ? Number(form[name]) : null;
  };
  const flag = (name: string, usual: boolean) =>
    typeof form[name] === 'boolean' ? form[name] : (known[name] ?? usual);
  // Unlike the times, null keeps the old minutes here. To remove them a form has to send 0.
  const minutes = Number(form.duration_minutes ?? known.duration_minutes);
  // The result replaces the settings as a whole: known keys that aren't listed here are lost.
  return {
    starts_at: time('starts_at'),
    ends_at: time('ends_at'),
    duration_minutes: minutes > 0 ? minutes : 0,
    show_answer_after_submit: flag('show_answer_after_submit', true),
    allow_late_submit: flag('allow_late_submit', false),
    security_policy: readPolicy(recordOf(form.security_policy), recordOf(known.security_policy)),
  };
}
