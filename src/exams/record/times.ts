import type { Exam, ExamAttempt, ExamSettings } from '#api/learning/exams.ts';
import { formatMomentInFigures } from '#components/common/dates.ts';

/** Seconds left of an attempt that is being written; null where nothing ends it. */
export function remainingSeconds(
  attempt: ExamAttempt | null | undefined,
  exam: Exam | null | undefined,
  settings: ExamSettings,
  now: number,
): number | null {
  if (attempt?.status !== 'in_progress' || !exam) return null;
  const minutes = Number(exam.duration_minutes || settings.duration_minutes || 0);
  const limits = [
    settings.ends_at || Infinity,
    minutes > 0 && attempt.started_at ? attempt.started_at + minutes * 60 : Infinity,
  ];
  const end = Math.min(...limits);
  return end === Infinity ? null : Math.max(0, Math.ceil(end - now));
}

/** 1:05, or 1:02:05 from one hour on. */
export function formatDuration(seconds: number | null): string {
  if (seconds === null) return '';
  const parts = [Math.floor(seconds / 60) % 60, Math.floor(seconds % 60)];
  const hours = Math.floor(seconds / 3600);
  const [first, ...rest] = hours ? [hours, ...parts] : parts;
  return [first, ...rest.map((part) => String(part).padStart(2, '0'))].join(':');
}

export function formatExamTime(seconds: number | null | undefined, locale?: string): string {
  return seconds ? formatMomentInFigures(seconds * 1000, locale) : '-';
}

/** What a field for date and time holds, which is local time, as Unix seconds. */
export function toUnixSeconds(text: string): number | null {
  const seconds = Math.floor(new Date(text).getTime() / 1000);
  return text && Number.isFinite(seconds) ? seconds : null;
}

export function toDateTimeLocal(seconds: number | null | undefined): string {
  if (!seconds) return '';
  const time = new Date(seconds * 1000);
  return new Date(time.getTime() - time.getTimezoneOffset() * 60_000).toISOString().slice(0, 16);
}

/** When an attempt was last saved, in milliseconds. Some services count in seconds. */
export const savedAt = ({ updated_at }: ExamAttempt): number =>
  updated_at ? (updated_at > 1e12 ? updated_at : updated_at * 1000) : Date.now();
