/*
 * Gathers the school classes that can be chosen for a classroom into one sorted list without
 * duplicates. Two sources feed the same map through add: first the directory of schools, then the
 * person's own grants. That order matters, because a later entry replaces an earlier one for the
 * same class. Missing sources count as empty, so the result is then an empty list.
 */
import type { PermissionAnswer, PermissionSnapshot } from '#api/learning/permissions.ts';
import type { SchoolOrgTree } from '#api/learning/schools.ts';

/** A school class that a classroom can be made for. */
export interface SchoolClassOption {
  key: string;
  school_id: string;
  school_name: string;
  school_class_id: string;
  class_name: string;
  grade: string;
  campus_id: string;
  campus_name: string;
}

/**
 * One of these rights is enough for a granted class to be listed.
 */
const MAY_TEACH = ['class.manage', 'class.task.publish'];

/**
 * Empty parts are dropped, so a class without a campus leaves no doubled separator.
 */
export const schoolClassText = (option: SchoolClassOption) =>
  [option.school_name, option.campus_name, option.grade, option.class_name]
    .filter(Boolean)
    .join(' · ');

/** The classes of all schools, and those that the person teaches; these know their names best. */
export function schoolClassOptions(
  permissions: (PermissionSnapshot & PermissionAnswer) | null | undefined,
  directory: SchoolOrgTree | null | undefined,
): SchoolClassOption[] {
  const options = new Map<string, SchoolClassOption>();
  const add = (option: Omit<SchoolClassOption, 'key'>) => {
    // The school is part of the key, so equal class ids in two schools stay two options.
    const key = `${option.school_id}::${option.school_class_id}`;
    // An option without either id is left out. For a known key, set replaces the whole option and
    // merges nothing.
    if (option.school_id && option.school_class_id) options.set(key, { key, ...option });
  };
  for (const { school, classes = [], campuses = [] } of directory?.groups ?? []) {
    for (const { id, name, grade, campus_id } of classes) {
      const campus = campuses.find((known) => known.id === campus_id);
      add({
        school_id: school.id,
        school_name: school.name,
        school_class_id: id,
        class_name: name,
        grade: grade ?? '',
        campus_id: campus_id ?? '',
        campus_name: campus?.name ?? '',
      });
    }
  }
  // The classes of the snapshot are used where there is one, otherwise those of the answer itself.
  const grants = (permissions?.permission_snapshot ?? permissions)?.classes ?? [];
  for (const { school, class: taught, campus, permissions: rights } of grants) {
    if (!rights.some((right) => MAY_TEACH.includes(right))) continue;
    add({
      school_id: school.id,
      school_name: school.name,
      school_class_id: taught.id,
      class_name: taught.name,
      grade: taught.grade ?? '',
      campus_id: campus?.id ?? taught.campus_id ?? '',
      campus_name: campus?.name ?? '',
    });
  }
  // Sorts by school first, then campus, grade and class name, the same order in which
  // schoolClassText shows them.
  const order = (option: SchoolClassOption) =>
    [option.school_name, option.campus_name, option.grade, option.class_name].join(' ');
  return [...options.values()].toSorted((one, other) => order(one).localeCompare(order(other)));
}
