/*
 * Decides whether a student may chat with the AI now, and cleans what they send. studentPlaces
 * collects the schools that have a say; refusalOf goes through them and stops at the first whose
 * record or opening hours forbid the chat. obeySchool asks that first, then screens the newest
 * user message and covers the earlier ones, changing the question's message objects in place.
 * Somebody without student or alumni places, and every admin, passes through untouched.
 */
import type { Context } from 'hono';
import type { Message, Question } from '../answers/question.ts';
import { refuse } from '../base/http.ts';
import { placesOf } from '../people/places.ts';
import type { Platform } from '../platform.ts';
import type { Person } from '../records.ts';
import { hoursIn, type Opening, openingOf } from './hours.ts';
import { cover, screen } from './safety.ts';

/** What a status of the school's record forbids, and what the person reads then. */
const REFUSALS: Record<string, [string, string]> = {
  manual_freeze: [
    '学校暂停了你的 AI 对话，请联系老师。',
    'Your school has frozen your AI chat. Ask your teacher.',
  ],
  admin_suspend: [
    '学校暂停了你的 AI 对话，请联系老师。',
    'Your school has suspended your AI chat. Ask your teacher.',
  ],
  graduated: [
    '你已毕业，不能再和 AI 对话，以前的对话还能看。',
    'You have graduated, so you cannot start AI chats. Your earlier chats stay readable.',
  ],
  alumni: [
    '校友账号不能再和 AI 对话，以前的对话还能看。',
    'Alumni cannot start AI chats. Your earlier chats stay readable.',
  ],
  archived: [
    '这个学校账号已归档，不能再和 AI 对话，以前的对话还能看。',
    'This school account is archived, so it cannot start AI chats. Your earlier chats stay readable.',
  ],
};

export type AiRefusal = { reason: string; text: [string, string] };

/** "，明天 07:30 开放" */
function openingText({ daysAhead, date, time }: Opening): [string, string] {
  // The school's wall-clock time is read as if it were UTC and formatted in UTC again, so the
  // server's own time zone can't shift it: 07:30 stays 07:30.
  const at = new Date(`${date}T${time}Z`);
  const inEnglish = (options: Intl.DateTimeFormatOptions) =>
    at.toLocaleString('en-US', { timeZone: 'UTC', ...options });
  // Only 0 and 1 have a word of their own. With 2 or more the lookup gives undefined and the date
  // stands in, such as "3 月 5 日"; getUTCMonth counts from 0, hence the 1.
  const chineseDay =
    ['今天', '明天'][daysAhead] ?? `${at.getUTCMonth() + 1} 月 ${at.getUTCDate()} 日`;
  const englishDay =
    ['today', 'tomorrow'][daysAhead] ?? `on ${inEnglish({ month: 'short', day: 'numeric' })}`;
  const englishTime = inEnglish({ hour: 'numeric', minute: '2-digit' });
  return [`，${chineseDay} ${time} 开放`, ` It opens ${englishDay} at ${englishTime}.`];
}

/** The schools where somebody is a student, with the classes there; where they are none any more, those they have left. */
export function studentPlaces(platform: Platform, { id, role }: Person) {
  if (role === 'admin') return [];
  const places = placesOf(platform, id).filter((place) =>
    ['student', 'alumni'].includes(place.role),
  );
  // One entry per school, however many places are held there. A single student place among alumni
  // places is enough for isAlumni to be false. Places without a class add nothing to class_ids,
  // which may therefore be empty.
  const schools = [...Map.groupBy(places, ({ school_id }) => school_id)].map(
    ([school_id, held]) => ({
      school_id,
      isAlumni: held.every((place) => place.role === 'alumni'),
      class_ids: held.flatMap(({ class_id }) => (class_id ? [class_id] : [])),
    }),
  );
  const current = schools.filter(({ isAlumni }) => !isAlumni);
  // A school that somebody has left has no say while another still has them as a student.
  return current.length ? current : schools;
}

/** Why a student may not ask now; null when nothing speaks against it. */
export function refusalOf(platform: Platform, person: Person): AiRefusal | null {
  for (const { school_id, class_ids, isAlumni } of studentPlaces(platform, person)) {
    const profile = platform.schoolProfiles.find({ user_id: person.id, school_id });
    const status = String(profile?.status ?? '');
    // Having left outweighs every status but "graduated", which has its own text. A frozen record
    // is explained by its source: "frozen" with "admin_suspend" gives "admin_suspend", and without
    // a source "manual_freeze".
    const reason =
      isAlumni && status !== 'graduated'
        ? 'alumni'
        : status === 'frozen'
          ? String(profile?.status_source ?? 'manual_freeze')
          : status;
    // Statuses without an entry, such as "active" or the empty one of a missing profile, go on to
    // the opening hours. hasOwn keeps inherited keys like "constructor" from counting as entries.
    if (Object.hasOwn(REFUSALS, reason)) return { reason, text: REFUSALS[reason] };

    const { isOpen, next } = openingOf(hoursIn(platform, school_id, class_ids));
    if (!isOpen) {
      const [chinese, english] = next ? openingText(next) : ['', ''];
      return {
        reason: 'time_based',
        text: [
          `现在不在学校允许 AI 对话的时间内${chinese}。`,
          `Your school does not allow AI chat at this time.${english}`,
        ],
      };
    }
  }
  return null;
}

/** A student's school says when to ask, and what not. */
export function obeySchool(c: Context, platform: Platform, question: Question) {
  const { person, messages } = question;
  const refusal = refusalOf(platform, person);
  if (refusal) refuse(c, 403, ...refusal.text);
  const said = messages.filter(({ role }) => role === 'user');
  // filter made a new array, so pop leaves question.messages whole. The message objects are
  // shared, though, and new content set on them reaches the question.
  const asked = said.pop();
  if (!asked) return;
  for (const { school_id, class_ids } of studentPlaces(platform, person)) {
    const place = { school_id, class_ids, student_user_id: person.id };
    const text = screen(platform, place, asked.content);
    if (text === null) {
      return refuse(
        c,
        403,
        '这段话里有学校不允许发送的内容，请修改后再发。',
        'Your school does not allow part of this message. Change it and send it again.',
      );
    }
    // The next school screens what this one has left, not the original. Message and question.text
    // are set together so that they don't differ.
    asked.content = question.text = text;
  }
  // A question that was refused stands in the chat, and comes along with the next one.
  coverSaid(platform, person, said);
}

/** Covers what a student has said where their schools don't let it out. */
export function coverSaid(platform: Platform, person: Person, said: Pick<Message, 'content'>[]) {
  // Each school covers the result of the one before. Texts are matched to messages by index
  // afterwards, so cover has to keep their number and order.
  const texts = studentPlaces(platform, person).reduce(
    (left, place) => cover(platform, place, left),
    said.map(({ content }) => content),
  );
  for (const [index, message] of said.entries()) message.content = texts[index];
}
