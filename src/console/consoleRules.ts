/*
 * Turns what people enter or choose in the console into the shapes that are sent on, and access
 * answers into text. An account list goes from readAccountImportFile, which gets rows out of a CSV
 * file or a workbook, to normalizeAccountImportRows, which puts the cells in one fixed column
 * order. Weekly hours are judged by validateTimeRuleSchedule; buildWeeklySchedule itself checks
 * nothing, so the check belongs before it. No function here keeps state between calls.
 */
import type { EducationAiAccess, EducationTimeRule } from '#api/education.ts';
import type { SchoolOrgTree } from '#api/learning/schools.ts';
import { csvText, parseCsv } from '#base/csv.ts';
import { textKey, textKeys } from '#base/textKey.ts';

/** The columns in which the service reads a list of accounts. */
export const ACCOUNT_IMPORT_COLUMNS = [
  'name',
  'email',
  'phone',
  'role',
  'student_no',
  'school_class_id',
  'parent_email',
  'group',
  'note',
];

/**
 * 'Student No', 'student-no' and 'student_no' all become 'studentno', so titles match whatever
 * their case or separators.
 */
const plainTitle = (title: string) => title.toLowerCase().replaceAll(/[\s_-]+/g, '');

/** A list from any spreadsheet, its cells in our columns. Empty when there is nobody in it. */
export function normalizeAccountImportRows(rows: string[][]): string {
  // Blank rows go first, so that empty lines above the titles don't hide the header.
  const filled = rows.filter((row) => row.some((cell) => cell.trim()));
  const titles = (filled.at(0) ?? []).map(plainTitle);
  const isHeader = titles.includes('name') || titles.includes('email');
  // For each of our columns, where its cell stands in a source row. The titles 'Student No, Name'
  // give 1 for name, 0 for student_no and -1 for email; row[-1] is undefined, so that cell becomes
  // ''. Without a header the cells are taken to be in our order already.
  const places = ACCOUNT_IMPORT_COLUMNS.map((column, index) =>
    isHeader ? titles.indexOf(plainTitle(column)) : index,
  );
  const people = (isHeader ? filled.slice(1) : filled).map((row) =>
    places.map((place) => row[place] ?? ''),
  );
  return people.length ? csvText([ACCOUNT_IMPORT_COLUMNS, ...people], '\n') : '';
}

/** What is in a file that was chosen. Numbers such as 0012 stay as they are written. */
export async function readAccountImportFile(file: File): Promise<string> {
  const data = await file.arrayBuffer();
  if (/\.csv$/i.test(file.name) || file.type.includes('csv')) {
    const { decodeText } = await import('#base/decodeText.ts');
    return normalizeAccountImportRows(parseCsv(decodeText(data)));
  }
  const { readWorkbook } = await import('#knowledge/workbook.ts');
  const [sheet] = readWorkbook(data);
  const rows = Array.from({ length: sheet.rowCount }, (_, index) =>
    sheet.row(index).map(({ text }) => text),
  );
  return normalizeAccountImportRows(rows);
}

export interface TimeRuleRange {
  id: number;
  start: string;
  end: string;
}
export const TIME_RULE_WEEKDAYS = textKeys([
  'Monday',
  'Tuesday',
  'Wednesday',
  'Thursday',
  'Friday',
  'Saturday',
  'Sunday',
]);

export const toggleListValue = <T>(list: T[], value: T): T[] =>
  list.includes(value) ? list.filter((other) => other !== value) : [...list, value];

/** What is wrong with the hours; empty when nothing is. */
export function validateTimeRuleSchedule(days: number[], ranges: TimeRuleRange[]): string {
  if (!days.length) return textKey('Select at least one weekday.');
  // The times are compared as text, which matches their order only while hours have two digits:
  // '08:00' comes before '17:30', but '9:00' after '10:00'. Equal times pass, a range across
  // midnight doesn't, and an empty end fails because it sorts before a filled start.
  const isWhole = ranges.length > 0 && ranges.every(({ start, end }) => start && end >= start);
  return isWhole ? '' : textKey('Set a valid start and end time for each range.');
}

/**
 * toSorted leaves the caller's list of days as it was, and the id of each range is not passed on.
 */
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

export interface EducationClassOption {
  id: string;
  label: string;
}

/** The classes of one school, each with where it is. */
export function educationClassOptions(
  tree: SchoolOrgTree | null | undefined,
  schoolId: string,
): EducationClassOption[] {
  const group = tree?.groups?.find(({ school }) => school.id === schoolId);
  return (group?.classes ?? []).map(({ id, name, grade, campus_id }) => {
    const campus = group?.campuses?.find((known) => known.id === campus_id);
    return { id, label: [campus?.name, grade, name].filter(Boolean).join(' · ') };
  });
}

const REASONS: Record<string, string> = textKeys({
  system_admin: 'System Admin',
  no_education_scope: 'No school limits this account',
  education_scope_ok: 'School access allows AI chat',
  missing_user: 'Sign in to continue',
  alumni: 'Alumni accounts can view history but cannot start new AI chats',
  archived: 'Archived education accounts cannot start new AI chats',
  time_based: 'Current class time window does not allow new AI chats',
  manual_freeze: 'Education account AI chat access has been frozen',
  admin_suspend: 'Education account AI chat access has been suspended',
  graduated: 'Graduated accounts can view history but cannot start new AI chats',
});

/**
 * A missing or empty reason counts as no profile; a code that REASONS doesn't know still gets a
 * general text saying that access is blocked.
 */
export function aiAccessReasonText(access: EducationAiAccess | null | undefined): string {
  if (!access?.reason) return textKey('No education profile');
  return REASONS[access.reason] ?? textKey('Education account AI chat access is blocked');
}
