/*
 * Works out from the account's state and the tree of schools which school to begin with, and which
 * schools and classes can be chosen. These are plain functions without state, and either source
 * may be missing.
 */
import type { EducationState } from '#api/education.ts';
import type { SchoolOrgTree } from '#api/learning/schools.ts';

type State = EducationState | null | undefined;
type Tree = SchoolOrgTree | null | undefined;

export interface EducationSchoolOption {
  id: string;
  name: string;
}
export interface EducationClassOption {
  id: string;
  name: string;
  grade: string;
  campus_id: string;
  campus_name: string;
  /** Where it is, and what it is called: "East · Grade 7 · Class 2". */
  label: string;
}

/** The school that somebody works for, before they choose another: the first of theirs where they may do something. */
export function pickEducationSchoolId(state: State, tree: Tree): string {
  // Profiles come before permissions, so a school from a profile wins.
  const own = [
    ...(state?.profiles ?? []).map(({ school_id }) => school_id),
    ...(state?.permission_snapshot?.schools ?? []).map(({ school }) => school?.id),
  ].filter((id) => id !== undefined);
  const open = (tree?.groups ?? []).map(({ school }) => school.id);
  // With own schools "elsewhere" and "b" and a tree of "a" and "b", this gives "b". With
  // "elsewhere" alone it gives "a", and without a tree "elsewhere".
  return own.find((id) => open.includes(id)) ?? open.at(0) ?? own.at(0) ?? '';
}

export function educationSchoolOptions(state: State, tree: Tree): EducationSchoolOption[] {
  // Places without a school id are left out, as they could not be chosen.
  const optionsOf = (places: { school?: Partial<EducationSchoolOption> }[] = []) =>
    places.flatMap(({ school }) =>
      school?.id ? [{ id: school.id, name: school.name || school.id }] : [],
    );
  const found = optionsOf(tree?.groups);
  return found.length ? found : optionsOf(state?.permission_snapshot?.schools);
}

export function educationClassOptions(tree: Tree, schoolId: string): EducationClassOption[] {
  // An unknown school gives an empty list.
  const { classes = [], campuses = [] } =
    tree?.groups?.find(({ school }) => school.id === schoolId) ?? {};
  return classes.map(({ id, name, grade, campus_id, campus }) => {
    const campus_name =
      campuses.find((known) => known.id === campus_id)?.name ?? campus?.name ?? '';
    // Empty parts are dropped first, so a class without a campus reads "Grade 7 · Class 2", with
    // no stray dot.
    const label = [campus_name, grade, name].filter(Boolean).join(' · ');
    return { id, name, grade: grade ?? '', campus_id: campus_id ?? '', campus_name, label };
  });
}
