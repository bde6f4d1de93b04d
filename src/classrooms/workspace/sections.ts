/*
 * Translates between the tab and kind of an address and the section and scope that a classroom
 * page shows. moreSections turns permissions into the list of sections on offer, resolveTabSection
 * needs that list to choose a place, and tabQuery writes a place back. The two directions share
 * SCOPES, so a change to it reaches both.
 */
import { textKeys } from '#base/textKey.ts';
import type { ClassroomPermissions } from '#api/learning/classrooms.ts';
import type { TaskScope } from '#classrooms/record/rules.ts';

export const MORE_SECTIONS = textKeys({
  students: 'Students & Roles',
  analytics: 'Classroom - Analytics',
  mastery: 'Mastery',
  notifications: 'Announcements',
  management: 'Management',
});
export type MoreSection = keyof typeof MORE_SECTIONS;
export type Section = 'overview' | 'tasks' | MoreSection;

export interface Place {
  section: Section;
  scope: TaskScope;
}

/** The sections under "More" that somebody may see. */
export function moreSections(may: ClassroomPermissions): MoreSection[] {
  // The order of these keys is the order of the result, and its first entry is where
  // resolveTabSection falls back. The Record type demands a line here for each new section.
  const shown: Record<MoreSection, boolean | undefined> = {
    students: may.view_analytics || may.manage_members,
    analytics: may.view_analytics,
    mastery: may.view_analytics,
    notifications: may.send_notification,
    management: may.view_audit,
  };
  return (Object.keys(shown) as MoreSection[]).filter((section) => shown[section]);
}

const SCOPES: Record<string, TaskScope> = { assignments: 'assignment', exams: 'exam' };

/** What an address shows. A section that somebody may not see gives way to the first that they may. */
export function resolveTabSection(tab: string, kind: string, shown: MoreSection[]): Place {
  // These two scopes have no tab of their own, so the kind carries them.
  if (tab === 'tasks' && (kind === 'announcement' || kind === 'practice')) {
    return { section: 'tasks', scope: kind };
  }
  // "exams" gives the scope exam; plain "tasks" has no entry and gives all.
  if (tab === 'tasks' || SCOPES[tab]) return { section: 'tasks', scope: SCOPES[tab] ?? 'all' };
  if (tab !== 'more' && !Object.hasOwn(MORE_SECTIONS, tab)) {
    return { section: 'overview', scope: 'all' };
  }
  // "more" matches no section and so opens the first one shown; with none shown, the overview
  // opens.
  const section = shown.find((known) => known === tab) ?? shown[0] ?? 'overview';
  return { section, scope: 'all' };
}

/** The same back into an address. */
export function tabQuery({ section, scope }: Place): { tab?: string; kind?: string } {
  if (section === 'overview') return {};
  if (section !== 'tasks') return { tab: section };
  // Looks SCOPES up backwards: exam gives "exams", while all, announcement and practice find
  // nothing and give "tasks".
  const tab = Object.keys(SCOPES).find((name) => SCOPES[name] === scope) ?? 'tasks';
  return { tab, ...(['announcement', 'practice'].includes(scope) && { kind: scope }) };
}
