/*
 * Fixes the reading rules for members, activity, counts, figures and tasks, and the way between an
 * address and a section, by small worked cases. The functions are called directly, and the time is
 * handed in as an argument, so no clock has to be faked.
 */
import { expect, test } from 'vitest';
import {
  formatRatioPercent,
  matchesActivityFilter,
  parseMemberIdentifier,
  sortedCountEntries,
  taskScopeOf,
  toUnixSeconds,
} from '#classrooms/record/rules.ts';
import { resolveTabSection, tabQuery } from '#classrooms/workspace/sections.ts';

test('somebody is named by address, mobile number or id', () => {
  // The first holds a valid mobile number too, but the @ decides. Only outer spaces are cut, so
  // the second keeps its inner ones. The third has eleven digits, yet 2 cannot follow the leading
  // 1, so it is an id.
  const named = [' a@b 13800138000', ' 86 138-0013-8000 ', '12800138000', 'u1'];
  expect(named.map(parseMemberIdentifier)).toEqual([
    { email: 'a@b 13800138000' },
    { phone: '86 138-0013-8000' },
    { user_id: '12800138000' },
    { user_id: 'u1' },
  ]);
});

test('a student passes the filters of their last activity', () => {
  // Day 100 in seconds: 31 days earlier is still above 0, which would be read as no activity.
  const now = 100 * 86_400;
  const passed = (days: number | null) =>
    ['active_7d', 'active_30d', 'inactive_30d', 'no_activity', ''].filter((filter) =>
      matchesActivityFilter(
        { user_id: 'x', last_activity_at: days === null ? 0 : now - days * 86_400 },
        filter,
        now,
      ),
    );
  // Seven days exactly still pass active_7d, and the empty filter lets everybody through.
  expect([7, 31, null].map(passed)).toEqual([
    ['active_7d', 'active_30d', ''],
    ['inactive_30d', ''],
    ['no_activity', ''],
  ]);
});

test('homework is counted once, under whichever of its two names it came', () => {
  // Adding 1 to 2 lifts assignment to 3, past exam, so the sum has to come before the sorting.
  expect(sortedCountEntries({ exam: 2, homework: 1, assignment: 2 })).toEqual([
    ['assignment', 3],
    ['exam', 2],
  ]);
  expect(sortedCountEntries({ homework: 1 })).toEqual([['assignment', 1]]);
});

test('figures and tasks of older services are read as they are meant', () => {
  // 1 is the largest value taken as a fraction; 1.5 is already a percentage and is rounded to 2.
  expect([1, 1.5, 45, undefined].map(formatRatioPercent)).toEqual(['100%', '2%', '45%', '-']);
  const task = { id: '1', title: '', type: 'homework', resource_type: 'exam' };
  expect(taskScopeOf(task)).toBe('assignment');
  expect(taskScopeOf({ ...task, type: 'study_task', resource_type: undefined })).toBe('practice');
  expect([toUnixSeconds('1970-01-02'), toUnixSeconds('')]).toEqual([86_400, null]);
});

// The last two rows fall back: management is not among the shown sections, so the first of them is
// taken, and an unknown tab drops its kind as well.
test.each([
  ['exams', '', { section: 'tasks', scope: 'exam' }],
  ['tasks', 'practice', { section: 'tasks', scope: 'practice' }],
  ['more', '', { section: 'analytics', scope: 'all' }],
  ['management', '', { section: 'analytics', scope: 'all' }],
  ['nowhere', 'practice', { section: 'overview', scope: 'all' }],
] as const)('the address %s %s leads to %j and back', (tab, kind, place) => {
  expect(resolveTabSection(tab, kind, ['analytics', 'mastery'])).toEqual(place);
  const query = tabQuery(place);
  expect(resolveTabSection(query.tab ?? '', query.kind ?? '', ['analytics'])).toEqual(place);
});
