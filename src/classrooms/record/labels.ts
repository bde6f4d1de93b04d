/*
 * Turns the codes that classroom records carry into text in the reader's language and into colour
 * tones. The word tables map a code to a text key, and labelOf binds one table to a function that
 * takes the code and the translator's t, so the language is settled at each call and not when the
 * module loads. Labels with another fallback look up their table themselves. The tone functions
 * also start from a code or a figure, and pass what their own tables lack to the shared tone
 * helpers or answer neutral.
 */
import { textKey, textKeys } from '#base/textKey.ts';
import { getKindTone, getRiskTone, getStatusTone, type Tone } from '#components/common/tones.ts';
import type { Translator } from '#locales/translator.ts';

type Translate = Translator['t'];
type Words = Record<string, string>;

const ROLES: Words = textKeys({
  system_admin: 'System Admin',
  school_principal: 'School Principal',
  homeroom_teacher: 'Homeroom Teacher',
  school_staff: 'School Staff',
  owner: 'Owner',
  teacher: 'Teacher',
  assistant: 'Assistant Teacher',
  observer: 'Observer',
  student: 'Student',
});
const TASK_TYPES: Words = textKeys({
  homework: 'Homework',
  assignment: 'Assignment',
  exam: 'Exam',
  practice: 'Practice',
  announcement: 'Announcement',
  study_task: 'Study Task',
});
const TASK_STATES: Words = textKeys({
  todo: 'Todo',
  in_progress: 'In progress',
  submitted: 'Submitted',
  done: 'Classroom - Done',
  published: 'Published',
});
const TASK_SOURCES: Words = textKeys({
  assignment: 'Assignment source',
  exam: 'Exam source',
  announcement: 'Notification source',
  practice: 'Teacher-created task',
});
const MASTERY_LEVELS: Words = textKeys({
  weak: 'Weak',
  developing: 'Developing',
  proficient: 'Proficient',
  mastered: 'Mastered',
});
const MASTERY_TRENDS: Words = textKeys({
  rising: 'Rising',
  stable: 'Stable',
  falling: 'Needs attention',
});
const LEARNING_EVENTS: Words = textKeys({
  wrongbook: 'Wrongbook',
  homework: 'Homework',
  assignment: 'Assignment',
  exam: 'Exam',
  exam_correct: 'Exam Correct',
  exam_loss: 'Exam Loss',
  knowledge_quiz: 'Knowledge Quiz',
  due_review: 'Due Review',
  review_success: 'Review Success',
  study_task: 'Study Task',
  classroom_task: 'Classroom Task',
});
export const AUDIENCES: Words = textKeys({
  students: 'Students only',
  all: 'All members',
  staff: 'Staff only',
  custom: 'Selected students',
});
const IMPORT_STATES: Words = textKeys({
  ready: 'Ready',
  exists: 'Will update',
  imported: 'Imported',
  pending_invite: 'Pending invite',
  waiting: 'Has not agreed yet',
  error: 'Error',
});
/**
 * An error has no entry, so importRowNote gives it "Needs correction", as it does any state that
 * is not listed.
 */
const IMPORT_NOTES: Words = textKeys({
  ready: 'Registered user',
  exists: 'Registered user',
  imported: 'Registered user',
  pending_invite: 'Pending email invite',
  waiting: 'Registered user',
});

/** A word that no table knows is shown as it is. */
const labelOf =
  (words: Words, otherwise?: string) =>
  (key: string | undefined, t: Translate): string =>
    key && words[key] ? t(words[key]) : key || (otherwise ?? '');

/**
 * Without a second argument to labelOf a missing code gives an empty text: undefined gives '',
 * "owner" gives the translated "Owner", and an unlisted "guest" stays "guest".
 */
export const classroomRoleLabel = labelOf(ROLES);
export const taskTypeLabel = labelOf(TASK_TYPES);
export const taskStatusLabel = labelOf(TASK_STATES);
export const taskSourceLabel = labelOf(TASK_SOURCES);
/**
 * The dash stands only for a missing or empty level; an unknown one still shows its own code.
 */
export const masteryLevelLabel = labelOf(MASTERY_LEVELS, '-');
export const learningEventLabel = labelOf(LEARNING_EVENTS, '-');
export const audienceLabel = labelOf(AUDIENCES);
export const importRowStatusLabel = labelOf(IMPORT_STATES);

/**
 * Stricter than the labels from labelOf: an unknown trend also becomes a dash, so its raw code
 * never reaches the page.
 */
export const masteryTrendLabel = (trend: string | undefined, t: Translate) =>
  trend && MASTERY_TRENDS[trend] ? t(MASTERY_TRENDS[trend]) : '-';
export const importRowNote = (state: string, t: Translate) =>
  t(IMPORT_NOTES[state] ?? textKey('Needs correction'));
/**
 * The stored name "Ungrouped" counts as no group and is translated; other names are shown
 * untranslated.
 */
export const groupLabel = (group: string | undefined, t: Translate) =>
  !group || group === 'Ungrouped' ? t('Ungrouped') : group;

/**
 * An empty scope takes the tone of practice, which is why this uses || and not ??.
 */
export const taskScopeTone = (scope: string): Tone =>
  scope === 'all' ? 'neutral' : getKindTone(scope || 'practice');

const EVENT_TONES: Record<string, Tone> = {
  exam_loss: 'berry',
  wrongbook: 'berry',
  due_review: 'warm',
  review_success: 'lime',
  exam_correct: 'lime',
};
/**
 * Events with a tone of their own skip getKindTone; "homework", for one, goes to it by name, and
 * an empty event goes as "knowledge".
 */
export const learningEventTone = (event: string): Tone =>
  EVENT_TONES[event] ?? getKindTone(event || 'knowledge');

const MASTERY_TONES: Record<string, Tone> = {
  weak: 'berry',
  developing: 'warm',
  proficient: 'sky',
  mastered: 'lime',
};
export const masteryLevelTone = (level = ''): Tone => MASTERY_TONES[level] ?? 'neutral';

/**
 * Takes a fraction, not a percentage. The limits belong to the milder side: 0.49 is high, 0.5 is
 * medium, 0.8 is low. A missing rate counts as 0 and so as high.
 */
export const completionRiskTone = (rate = 0): Tone =>
  getRiskTone(rate < 0.5 ? 'high' : rate < 0.8 ? 'medium' : 'low');
export const countRiskTone = (count = 0): Tone => getRiskTone(count > 0 ? 'high' : 'low');

/**
 * The value type is borrowed from getStatusTone, so callers of importRowTone get one type whether
 * the table or the fallback answers.
 */
const IMPORT_TONES: Record<string, ReturnType<typeof getStatusTone>> = {
  error: 'error',
  pending_invite: 'warning',
  waiting: 'warning',
  exists: 'success',
  ready: 'success',
  imported: 'success',
};
export const importRowTone = (state: string) => IMPORT_TONES[state] ?? getStatusTone(state);
