import type { EducationTimeRule } from '#api/education.ts';
import { textKey } from '#base/textKey.ts';
import { WEEKDAYS } from '#components/common/dates.ts';

/** From Monday, which is 1, to Sunday. */
export const TIME_RULE_WEEKDAYS = [...WEEKDAYS.slice(1), WEEKDAYS[0]].map((label, index) => ({
  value: index + 1,
  label,
}));

/** Times as "08:00"; empty until they are set. */
export interface TimeRuleRange {
  id: number;
  start: string;
  end: string;
}

/** What is wrong with the hours; empty when nothing is. */
export function validateTimeRuleSchedule(days: number[], ranges: TimeRuleRange[]): string {
  if (!days.length) return textKey('Select at least one weekday.');
  const isWhole = ranges.length > 0 && ranges.every(({ start, end }) => start && end >= start);
  return isWhole ? '' : textKey('Set a valid start and end time for each range.');
}

export const buildWeeklySchedule = (
  days: number[],
  ranges: TimeRuleRange[],
): EducationTimeRule['schedule'] => ({
  weekly: [
    {
      days: days.toSorted((one, other) => one - other),
      time_ranges: ranges.map(({ start, end }) => ({ start, end })),
    },
  ],
});
