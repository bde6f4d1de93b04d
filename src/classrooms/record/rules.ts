/*
 * Reads classroom figures, tasks, students and people by fixed rules, and brings the varying forms
 * in which they arrive down to one. The functions keep no state and change none of their input;
 * the clock is read only where matchesActivityFilter gets no time. Counts pass through
 * asOneHomework before they are sorted, and a display name falls back on memberContact.
 */
import type { ClassroomStudentProfile } from '#api/learning/classrooms.ts';
import type { ClassroomTask } from '#api/learning/classroomTasks.ts';

/**
 * "all" is a choice for lists; a single task never has it, so taskScopeOf leaves it out of its
 * result.
 */
export type TaskScope = 'all' | 'assignment' | 'exam' | 'announcement' | 'practice';

/** A rate from 0 to 1. */
export const formatPercent = (rate: number | null | undefined) =>
  `${Math.round((rate ?? 0) * 100)}%`;

/** Services send fractions, or percentages. */
export function formatRatioPercent(value: number | null | undefined): string {
  if (value == null) return '-';
  // 0.45 and 45 both give 45%, and 1 gives 100%. NaN fails the comparison, stays NaN through the
  // rounding and ends as 0%.
  return `${Math.round(value <= 1 ? value * 100 : value) || 0}%`;
}

/** A day as a date field holds it: midnight UTC, wherever the device is. */
export function toUnixSeconds(day: string): number | null {
  const seconds = Math.floor(Date.parse(day) / 1000);
  return Number.isNaN(seconds) ? null : seconds;
}

export function taskScopeOf({ type, resource_type }: ClassroomTask): Exclude<TaskScope, 'all'> {
  // The resource type goes before the type, but homework stays an assignment even with an exam as
  // its resource. An announcement with an exam as its resource counts as an exam, because that
  // test comes earlier.
  const kind = resource_type || type;
  if (kind === 'assignment' || type === 'homework') return 'assignment';
  if (kind === 'exam') return 'exam';
  return kind === 'announcement' || type === 'announcement' ? 'announcement' : 'practice';
}

export const isTaskDoneForMe = ({ user_state }: ClassroomTask) =>
  user_state?.status === 'done' || user_state?.status === 'submitted';

export const taskStatus = ({ user_state, status }: ClassroomTask) => user_state?.status ?? status;

const LONGEST: Record<string, number> = { active_7d: 7, active_30d: 30 };

/** Whether a student's last activity passes the roster's filter. */
export function matchesActivityFilter(
  { last_activity_at }: ClassroomStudentProfile,
  filter: string,
  now = Date.now() / 1000,
): boolean {
  if (!filter) return true;
  // Zero counts as no activity, so such a student fails inactive_30d too and is found only by
  // no_activity or an empty filter.
  if (!last_activity_at) return filter === 'no_activity';
  const days = (now - last_activity_at) / 86_400;
  if (filter === 'inactive_30d') return days > 30;
  // Exactly 30 days is still active_30d, as inactive_30d starts above 30. A filter without a limit
  // in LONGEST passes whoever has any activity.
  return filter !== 'no_activity' && days <= (LONGEST[filter] ?? Infinity);
}

/** Names somebody by address, mobile number or id, whichever the text is. */
export function parseMemberIdentifier(typed: string) {
  const text = typed.trim();
  if (text.includes('@')) return { email: text };
  // Only the digits are tested, so "86 138-0013-8000" is matched as 8613800138000, but the text is
  // handed on as typed.
  return /^(86)?1[3-9]\d{9}$/.test(text.replace(/\D/g, '')) ? { phone: text } : { user_id: text };
}

interface Somebody {
  user_id?: string;
  name?: string;
  email?: string;
  phone_masked?: string;
}
export const memberContact = ({ phone_masked, email }: Somebody) => phone_masked || email || '';
export const memberDisplayName = (member: Somebody) =>
  member.name || memberContact(member) || member.user_id || '-';

/** Homework is counted under two names; people read one. */
export const asOneHomework = ({ homework = 0, ...counts }: Record<string, number> = {}) =>
  homework ? { ...counts, assignment: homework + (counts.assignment ?? 0) } : counts;

/**
 * Entries are sorted from the largest count down; equal counts keep their order, since the sort is
 * stable.
 */
export const sortedCountEntries = (counts?: Record<string, number>) =>
  Object.entries(asOneHomework(counts)).toSorted(
    ([, one], [, other]) => Number(other) - Number(one),
  );
export const joinCountEntries = (record: Record<string, unknown> = {}) =>
  Object.entries(record)
    .map(([key, value]) => `${key}: ${value}`)
    .join(' · ');
