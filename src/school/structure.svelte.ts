/*
 * Creates, edits and deletes schools, campuses, grades and classes. Forms and the edited row live
 * here, while the workspace holds the chosen school and class and the tree that is read again
 * after each change. Changes pass through one gate that refuses a second while the first is
 * running. Deleting waits for an answer to the workspace's question, and replacing a homeroom
 * teacher waits for the handover.
 */
import {
  createTarnisPermissionCampus,
  createTarnisPermissionClass,
  createTarnisPermissionGradeDepartment,
  createTarnisPermissionSchool,
  deleteTarnisPermissionCampus,
  deleteTarnisPermissionClass,
  deleteTarnisPermissionGradeDepartment,
  deleteTarnisPermissionSchool,
  type School,
  type SchoolClass,
  updateTarnisPermissionCampus,
  updateTarnisPermissionClass,
  updateTarnisPermissionGradeDepartment,
  updateTarnisPermissionSchool,
  upsertTarnisPermissionClassMember,
} from '#api/learning/schools.ts';
import { changesIn } from '#base/records.ts';
import { textKey, textKeys } from '#base/textKey.ts';
import { PageActions } from '#components/common/pageActions.svelte.ts';
import { userPrimaryLabel } from '#school/people.ts';
import type { RoleChange } from '#school/roleChange.ts';
import type { SchoolWorkspace } from '#school/schoolWorkspace.svelte.ts';

/**
 * These names are also the keys of the form fields and of the tables below, so create and save can
 * look up their step by level.
 */
export type Level = 'school' | 'campus' | 'grade' | 'class';

const NAME_NEEDED = textKeys({
  school: 'School name is required',
  campus: 'Campus name is required',
  grade: 'Grade / department name is required',
  class: 'Class name is required',
});
/**
 * The name stays a placeholder here and travels beside the message in the workspace's question.
 */
const QUESTIONS = textKeys({
  school:
    'Campuses, grades, classes, and school memberships will be removed, but login accounts stay. Delete “{{name}}”?',
  campus: 'Classes and grades under this campus will be unassigned. Delete “{{name}}”?',
  grade: 'Classes under this grade will be unassigned. Delete “{{name}}”?',
  class: 'Class members will be unassigned, but accounts stay. Delete “{{name}}”?',
});

/** A record of any level, as far as its row can be edited. */
type Editable = { id: string; name: string } & Partial<
  Pick<School, 'code'> &
    Pick<SchoolClass, 'grade' | 'campus_id' | 'grade_department_id' | 'homeroom_teacher_id'>
>;

/**
 * One shape for rows of every level. What a level doesn't have stays empty, and recordOf leaves it
 * out.
 */
const emptyEdit = {
  name: '',
  code: '',
  grade: '',
  campusId: '',
  departmentId: '',
  teacherId: '',
};
type Fields = typeof emptyEdit;

/** The fields of a row as the service names them. */
const recordOf = {
  school: ({ name, code }: Fields) => ({ name: name.trim(), code: code.trim() }),
  campus: ({ name }: Fields) => ({ name: name.trim() }),
  // A select without a choice gives an empty string. It goes out as null, which states that there
  // is no campus.
  grade: ({ name, campusId }: Fields) => ({ name: name.trim(), campus_id: campusId || null }),
  class: ({ name, grade, campusId, departmentId, teacherId }: Fields) => ({
    name: name.trim(),
    campus_id: campusId || null,
    grade_department_id: departmentId || null,
    grade: grade || null,
    homeroom_teacher_id: teacherId || null,
  }),
};

/** Campuses, grades and classes of the chosen school: what is typed about them, and what is done. */
export class SchoolStructure {
  /** How the last change went. One runs at a time, until the schools are read again. */
  readonly actions = new PageActions();

  school = $state({ name: '', code: '' });
  campus = $state({ name: '' });
  grade = $state({ name: '', campusId: '' });
  class = $state({ name: '', grade: '', campusId: '', departmentId: '' });
  /** The one row that is being edited. */
  editing = $state({ level: '' as Level | '', id: '', ...emptyEdit });

  /** Whose class it was, until the person has agreed that it goes to somebody else. */
  handover = $state.raw<RoleChange>();

  /** The row as it was when somebody began to edit it. */
  #unedited = emptyEdit;
  /**
   * The deriveds read this although it is set later, in the constructor. They are worked out when
   * first read, so that is early enough.
   */
  readonly #workspace: SchoolWorkspace;

  constructor(workspace: SchoolWorkspace) {
    this.#workspace = workspace;
    this.actions.onGone = () => workspace.load();
  }

  /** What is chosen for a new grade or class. Another school has other campuses and grades. */
  readonly chosen = $derived.by(() => {
    const { campuses = [], grade_departments = [] } = this.#workspace.group ?? {};
    // Keeps an id only if the current school has it. A campus picked under one school reads as
    // empty under the next, though the form still holds it.
    const known = (parts: { id: string }[], id: string) =>
      parts.some((part) => part.id === id) ? id : '';
    return {
      gradeCampus: known(campuses, this.grade.campusId),
      classCampus: known(campuses, this.class.campusId),
      classDepartment: known(grade_departments, this.class.departmentId),
    };
  });

  /** What a new class can belong to: grades of its campus, and those of none. */
  get departments() {
    // With campus A chosen, the grades of A and those without a campus are offered. With none
    // chosen, all are.
    const campusId = this.chosen.classCampus;
    const all = this.#workspace.group?.grade_departments ?? [];
    return all.filter(({ campus_id }) => !campusId || !campus_id || campus_id === campusId);
  }

  get teachers() {
    const members = this.#workspace.group?.members ?? [];
    // Anybody at the school who is neither student nor alumni can be given a class.
    return members.filter(({ role }) => role !== 'student' && role !== 'alumni');
  }

  /**
   * Drops the chosen grade when it belongs to another campus than the one now chosen. A grade
   * without a campus fits anywhere and stays.
   */
  keepDepartment() {
    const chosen = this.#workspace.group?.grade_departments?.find(
      ({ id }) => id === this.class.departmentId,
    );
    if (chosen?.campus_id && chosen.campus_id !== this.class.campusId) this.class.departmentId = '';
  }

  /** A change, and then the schools as they are now. One at a time. */
  #change = async (name: string, change: (schoolId: string) => Promise<unknown>) =>
    !this.actions.busy &&
    this.actions.run(
      name,
      async () => {
        // The school is read when the change starts, and not when a question about it was put.
        await change(this.#workspace.schoolId);
        // Part of the same run, so actions stay busy until the new tree is here and no second
        // change builds on the old one.
        await this.#workspace.load();
      },
      textKey('Could not save the school structure'),
    );

  #hasSchool() {
    if (!this.#workspace.schoolId) this.actions.error = textKey('Select a school first');
    return !!this.#workspace.schoolId;
  }

  async create(level: Level) {
    // Spaces alone count as no name, and then nothing is sent.
    const name = this[level].name.trim();
    if (level !== 'school' && !this.#hasSchool()) return;
    if (name) await this.#change(`add ${level}`, (schoolId) => this.#create[level](schoolId, name));
  }

  /**
   * Each step empties its form only after the service has answered, so a failed request leaves
   * what was typed.
   */
  readonly #create: Record<Level, (schoolId: string, name: string) => Promise<void>> = {
    school: async (_, name) => {
      const code = this.school.code.trim() || undefined;
      const made = await createTarnisPermissionSchool({ name, code });
      this.school = { name: '', code: '' };
      if (!made?.id) return;
      // Among those found by other words it would be missing.
      this.#workspace.query = '';
      // The reload that follows keeps this choice if the new school is in the tree, and falls back
      // to the first school otherwise.
      this.#workspace.schoolId = made.id;
      this.#workspace.classId = '';
    },
    campus: async (schoolId, name) => {
      await createTarnisPermissionCampus(schoolId, { name, status: 'active' });
      this.campus = { name: '' };
    },
    grade: async (schoolId, name) => {
      // Taken from chosen and not from the form, whose id may be from another school.
      const campus_id = this.chosen.gradeCampus || undefined;
      const department = { name, campus_id, type: 'grade', status: 'active' } as const;
      await createTarnisPermissionGradeDepartment(schoolId, department);
      this.grade = { name: '', campusId: '' };
    },
    class: async (schoolId, name) => {
      const made = await createTarnisPermissionClass(schoolId, {
        name,
        grade: this.class.grade.trim() || undefined,
        campus_id: this.chosen.classCampus || undefined,
        grade_department_id: this.chosen.classDepartment || undefined,
        status: 'active',
      });
      this.class = { name: '', grade: '', campusId: '', departmentId: '' };
      // Chosen before the reload, which drops the class again if the tree doesn't have it.
      if (made?.id) this.#workspace.classId = made.id;
    },
  };

  edit(level: Level, record: Editable) {
    this.actions.clear();
    // Missing values become empty strings, the same form that the inputs give. Otherwise an
    // untouched field would look changed.
    this.#unedited = {
      name: record.name,
      code: record.code ?? '',
      grade: record.grade ?? '',
      campusId: record.campus_id ?? '',
      departmentId: record.grade_department_id ?? '',
      teacherId: record.homeroom_teacher_id ?? '',
    };
    this.editing = { level, id: record.id, ...this.#unedited };
    // Saving a campus, grade or class uses the chosen school, so editing a school chooses it as
    // well.
    if (level === 'school') void this.#workspace.selectSchool(record.id);
  }

  /**
   * Both must match, since the id alone doesn't say which level is meant.
   */
  isEditing = (level: Level, id: string) => this.editing.level === level && this.editing.id === id;

  cancel = () => {
    this.editing = { level: '', id: '', ...emptyEdit };
  };

  async save() {
    // Taken now, because a handover may be agreed to much later.
    const { level, id } = this.editing;
    if (!level || (level !== 'school' && !this.#hasSchool())) return;
    if (!this.editing.name.trim()) {
      this.actions.error = NAME_NEEDED[level];
      return;
    }
    const run = async () => {
      // The row closes only after a change that went well. If another is still running, #change
      // gives false and the row stays open with what was typed.
      if (await this.#change('save', (schoolId) => this.#save[level](schoolId, id))) this.cancel();
    };
    const { teacherId } = this.#unedited;
    // A class that had no homeroom teacher, or keeps the one it has, is saved at once. Going from
    // one teacher to another, or to none, has to be agreed to first.
    if (!teacherId || teacherId === this.editing.teacherId) return run();
    // The former teacher may no longer be among the members. Then the label falls back to their
    // id.
    const former = this.teachers.find(({ user_id }) => user_id === teacherId);
    // Nothing is saved yet. The role staff has no rank in a class, so effectsOf tells only what
    // the former teacher loses.
    this.handover = {
      place: 'class',
      userId: teacherId,
      name: userPrimaryLabel(former?.user, teacherId),
      from: 'homeroom_teacher',
      to: 'staff',
      run,
    };
  }

  /** Only what was changed: a colleague may have put right the rest since the schools were read. */
  #changes = <L extends Level>(level: L) =>
    changesIn(
      recordOf[level](this.editing) as ReturnType<(typeof recordOf)[L]>,
      recordOf[level](this.#unedited),
    );

  readonly #save: Record<Level, (schoolId: string, id: string) => Promise<unknown>> = {
    school: (_, id) => updateTarnisPermissionSchool(id, this.#changes('school')),
    campus: (schoolId, id) => updateTarnisPermissionCampus(schoolId, id, this.#changes('campus')),
    grade: (schoolId, id) =>
      updateTarnisPermissionGradeDepartment(schoolId, id, this.#changes('grade')),
    class: async (schoolId, id) => {
      // Worked out once before the request, so the class and the membership below go by the same
      // changes.
      const changes = this.#changes('class');
      await updateTarnisPermissionClass(schoolId, id, changes);
      const user_id = changes.homeroom_teacher_id;
      // Empty when the teacher was left alone or taken away; then there is nobody to add to the
      // class.
      if (!user_id) return;
      const member = { user_id, role: 'homeroom_teacher', status: 'active' };
      // Comes after the class itself, so a refused update makes nobody a homeroom teacher.
      await upsertTarnisPermissionClassMember(schoolId, id, member);
    },
  };

  askToDelete(level: Level, { id, name }: { id: string; name: string }) {
    if (level !== 'school' && !this.#hasSchool()) return;
    // Only prepared here. It runs when the person confirms, and passes the same gate as the other
    // changes.
    const remove = () => this.#change('remove', (schoolId) => this.#remove(level, schoolId, id));
    this.#workspace.question = { message: QUESTIONS[level], name, remove };
  }

  async #remove(level: Level, schoolId: string, id: string) {
    const workspace = this.#workspace;
    // The entries are functions, so only the one for this level is called. Plain calls in their
    // place would send all four deletions.
    await {
      school: () => deleteTarnisPermissionSchool(id),
      campus: () => deleteTarnisPermissionCampus(schoolId, id),
      grade: () => deleteTarnisPermissionGradeDepartment(schoolId, id),
      class: () => deleteTarnisPermissionClass(schoolId, id),
    }[level]();
    // What is gone can't stay chosen.
    if (this.isEditing(level, id)) this.cancel();
    // The class goes with its school. The reload after this finds no school chosen and takes the
    // first one in the tree.
    if (workspace.schoolId === id) workspace.schoolId = workspace.classId = '';
    if (workspace.classId === id) workspace.classId = '';
  }
}
