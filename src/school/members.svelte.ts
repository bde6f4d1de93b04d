/*
 * Carries out what is typed about the people of a school: new accounts, members, roles, logins,
 * imported lists and a search for one student. The workspace holds the chosen school and class.
 * The methods that send a change read both before they start, run the request under actions and
 * then load the workspace again. Adding somebody who already holds another role doesn't send that
 * change but leaves it in roleChange, and its run sends it once the person agrees. An import also
 * invites parents, after the students are in.
 */
import { get } from 'svelte/store';
import {
  createTarnisEducationAccount,
  inviteStudentParent,
  setTarnisEducationAccountLoginStatus,
} from '#api/education.ts';
import { toErrorMessage } from '#api/errorText.ts';
import {
  commitTarnisPermissionStudentImport,
  deleteTarnisPermissionClassMember,
  deleteTarnisPermissionSchoolMember,
  type MemberForm,
  previewTarnisPermissionStudentImport,
  type SchoolMembership,
  type StudentImportResult,
  updateTarnisPermissionClassMember,
  updateTarnisPermissionSchoolMember,
  upsertTarnisPermissionClassMember,
  upsertTarnisPermissionSchoolMember,
} from '#api/learning/schools.ts';
import { searchUsers } from '#api/people.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { latest } from '#base/latest.ts';
import { textKey } from '#base/textKey.ts';
import { PageActions } from '#components/common/pageActions.svelte.ts';
import { i18n } from '#locales/i18n.ts';
import { parseUserIdentifier, userPrimaryLabel } from '#school/people.ts';
import type { RoleChange } from '#school/roleChange.ts';
import type { SchoolWorkspace } from '#school/schoolWorkspace.svelte.ts';

/**
 * Every new list starts with this line. openList compares against it too, so a list that holds
 * nothing else counts as untouched.
 */
export const IMPORT_HEADER =
  'name,email,phone,role,student_no,school_class_id,parent_email,group,note';

/** The school itself, or the class in scope. */
export type Circle = 'school' | 'class';

/**
 * Filled from the answer to a new account. createAccount empties it before its next request, so an
 * old password can't stand beside a new failure.
 */
export interface InitialCredential {
  email: string;
  name?: string;
  password: string;
}
/**
 * How one invitation went. The error is there only where ok is false.
 */
interface ParentLinkResult {
  student_email: string;
  parent_email: string;
  ok: boolean;
  error?: string;
}

/** Who belongs to the chosen school and class: what is typed about them, and what is done. */
export class SchoolMembers {
  readonly actions = new PageActions();

  /**
   * After an account is made the texts are emptied but the role stays, so several accounts of one
   * kind can follow each other.
   */
  account = $state({ email: '', name: '', studentNo: '', role: 'student' });
  /** Whom to add, and as what. */
  added = $state({
    school: { identifier: '', role: 'principal' },
    class: { identifier: '', role: 'student' },
  });
  /**
   * Who is to be removed, and from where. Setting it sends nothing; remove acts on it.
   */
  removal = $state.raw<{ circle: Circle; member: SchoolMembership }>();
  /**
   * Holds a change that has not been sent. Its run sends it.
   */
  roleChange = $state.raw<RoleChange>();
  /** The password of a new account, which nobody can ask for again. */
  credential = $state.raw<InitialCredential>();

  /** A list is for one school. */
  csv = $derived.by(() => this.#ofSchool(`${IMPORT_HEADER}\n`));
  /**
   * What the last preview or commit answered, undefined while one is running or after it failed.
   */
  imported = $derived.by(() => this.#ofSchool<StudentImportResult | undefined>(undefined));
  parentLinks = $derived.by(() => this.#ofSchool<ParentLinkResult[]>([]));
  /** The last list that came in without a mistake. */
  #done = $state('');

  studentQuery = $state('');
  student = $state.raw<{ id: string; name?: string; email?: string }>();
  /** What the search for a student says where it found none. */
  studentError = $state('');

  /** Names the next account: asked for twice, because an answer got lost, it is one account. */
  #accountKey = crypto.randomUUID();
  readonly #workspace: SchoolWorkspace;
  /**
   * A derived of its own, so that going from staff to principal leaves it false and doesn't
   * disturb the class chosen below. Reading the role there directly would drop that choice with
   * every change of role.
   */
  readonly isForStudent = $derived(this.account.role === 'student');
  // A student comes into the class in scope, until another one is chosen. Nobody leads one unasked.
  #accountClass = $derived.by(() => (this.isForStudent ? this.#workspace.classId : ''));

  constructor(workspace: SchoolWorkspace) {
    this.#workspace = workspace;
    // The arrow calls load on the workspace. Handing over the bare method would lose its this.
    this.actions.onGone = () => workspace.load();
  }

  /**
   * Reading schoolId makes it a dependency of the derived that calls this. A value assigned to
   * such a field stays until schoolId changes; then the derived runs again and is back at its
   * start, so a list typed for one school is gone in the next. Without the read, nothing would
   * reset it.
   */
  #ofSchool<Value>(value: Value) {
    void this.#workspace.schoolId;
    return value;
  }

  /** What is typed of a list and isn't in yet. */
  get openList() {
    // With a row below the header this gives the whole text. After an import without mistakes the
    // same text equals #done and gives an empty string, until somebody types on.
    return [IMPORT_HEADER, '', this.#done].includes(this.csv.trim()) ? '' : this.csv;
  }

  get accountClassId() {
    // The chosen class may belong to another school or be deleted by now. Such an id reads as no
    // class, so it never reaches a request.
    const isThere = this.#workspace.classes.some(({ id }) => id === this.#accountClass);
    return isThere ? this.#accountClass : '';
  }
  set accountClassId(id: string) {
    this.#accountClass = id;
  }

  async createAccount() {
    // Taken before anything is awaited, so the account and its membership go to the same school
    // even if another one is chosen meanwhile.
    const { schoolId } = this.#workspace;
    const { role } = this.account;
    const email = this.account.email.trim();
    const name = this.account.name.trim();
    if (!schoolId) {
      this.actions.error = textKey('Select a school first');
      return;
    }
    if (!email || !name) return;

    const create = async () => {
      this.credential = undefined;
      const answer = await createTarnisEducationAccount({
        email,
        name,
        student_no: this.account.studentNo.trim() || undefined,
        school_id: schoolId,
        school_class_id: this.accountClassId || undefined,
        school_role: role,
        class_role: role === 'student' ? 'student' : 'homeroom_teacher',
        force_password_change: true,
        delivery_types: ['excel'],
        key: this.#accountKey,
      });
      // Reached only when the service has answered. A failed request skips this line, and the next
      // try sends the same key.
      this.#accountKey = crypto.randomUUID();
      // The account is there, whatever fails from here on: its password shows now or never.
      const password = answer.initial_password || answer.password;
      if (password) this.credential = { email, name, password };
      Object.assign(this.account, { email: '', name: '', studentNo: '' });
      try {
        // The request above already names the school role. For anybody but a student the
        // membership is also saved here, which needs the id from the answer.
        if (role !== 'student' && answer.user?.id) {
          const member = { user_id: answer.user.id, role, status: 'active' };
          await upsertTarnisPermissionSchoolMember(schoolId, member);
        }
      } finally {
        // Runs even when saving the membership failed, because the account exists by then. The
        // failure still goes on to actions.
        await this.#workspace.load();
      }
    };
    await this.actions.run('account', create, textKey('Failed to create account'));
  }

  /** Something that changes who is a member, and then the members as they are now. */
  #change = (name: string, change: () => Promise<unknown>, fallback: string) =>
    this.actions.run(
      name,
      async () => {
        // If this fails, the reload is skipped and the failure goes to actions under the given
        // fallback.
        await change();
        await this.#workspace.load();
      },
      fallback,
    );

  /**
   * Answers whether a class is chosen and, where none is, leaves the error on the page. Callers
   * just return.
   */
  #hasClass() {
    const { classId } = this.#workspace;
    if (!classId) this.actions.error = textKey('Choose a class above first.');
    return !!classId;
  }

  async add(circle: Circle) {
    const { schoolId, classId } = this.#workspace;
    const { identifier, role } = this.added[circle];
    // The class is checked last, so an empty field stays silent instead of asking for a class.
    if (!schoolId || !identifier.trim() || (circle === 'class' && !this.#hasClass())) return;
    const member = { ...parseUserIdentifier(identifier), role, status: 'active' };
    const clear = () => (this.added[circle].identifier = '');
    const add = async () => {
      // Looked up before saving, because an upsert would replace the role without a question. The
      // same role goes through and is saved again as active; another role ends here with a
      // question, and the typed text stays until that change has succeeded.
      const held = await this.#heldBy(circle, member);
      if (held && held.role !== role) return this.askForRole(circle, held, role, clear);
      await (circle === 'school'
        ? upsertTarnisPermissionSchoolMember(schoolId, member)
        : upsertTarnisPermissionClassMember(schoolId, classId, member));
      clear();
      await this.#workspace.load();
    };
    await this.actions.run(`add ${circle}`, add, textKey('Failed to save member'));
  }

  /** Who is there already. Lists show only a part of a number: the service knows whose it is. */
  async #heldBy(circle: Circle, { email, phone, user_id }: MemberForm) {
    // Reads the list anew, since a member may have come in since it was shown. Without any list
    // this throws, and add stops before it saves.
    const list = this.#workspace.members[circle];
    await (list.value ? list.renew() : list.load());
    if (!list.value) throw list.failure;
    const ids = phone ? (await findPeople(phone)).map(({ id }) => id) : [user_id];
    return list.value?.items?.find((held) =>
      email ? held.user?.email === email.toLowerCase() : ids.includes(held.user_id),
    );
  }

  askForRole(
    circle: Circle,
    { id, user_id, user, role: from }: SchoolMembership,
    role: string,
    onDone?: () => void,
  ) {
    // Fixed when the question is asked. Agreeing later changes the role in that school and class,
    // whatever is chosen by then.
    const { schoolId, classId } = this.#workspace;
    const change = async () => {
      await (circle === 'school'
        ? updateTarnisPermissionSchoolMember(schoolId, id, { role })
        : updateTarnisPermissionClassMember(schoolId, classId, id, { role }));
      onDone?.();
    };
    this.roleChange = {
      place: circle,
      userId: user_id,
      name: userPrimaryLabel(user, user_id),
      from,
      to: role,
      // The membership id is part of the name, so the actions of two members can be told apart.
      run: () => this.#change(`role ${id}`, change, textKey('Failed to save member')),
    };
  }

  async remove() {
    if (this.removal) await this.end(this.removal.circle, this.removal.member);
  }

  /** Ends somebody's place, or takes back the question whether they want it. */
  async end(circle: Circle, member: SchoolMembership) {
    const { schoolId, classId } = this.#workspace;
    if (!schoolId) return;
    const remove = () =>
      circle === 'school'
        ? deleteTarnisPermissionSchoolMember(schoolId, member.id)
        : deleteTarnisPermissionClassMember(schoolId, classId, member.id);
    const fallback = textKey('Failed to remove the member from this organization');
    await this.#change(`remove ${member.id}`, remove, fallback);
  }

  async setLogin({ user_id, user }: SchoolMembership, enabled: boolean) {
    const { schoolId } = this.#workspace;
    // The login belongs to the account and not to the membership, so this takes the user's id and
    // not the membership's.
    const account = user_id || user?.id;
    if (!schoolId || !account) return;
    const request = { school_id: schoolId, enabled };
    const change = () => setTarnisEducationAccountLoginStatus(account, request);
    await this.#change(`login ${account}`, change, textKey('Failed to update account status'));
  }

  #list = () => ({ csv_text: this.csv, default_status: 'active' });

  async previewImport() {
    const { schoolId, classId } = this.#workspace;
    if (!this.#hasClass()) return;
    const preview = async () => {
      // Emptied first, so a preview that fails doesn't leave the result of an earlier one on
      // screen.
      this.imported = undefined;
      this.imported = await previewTarnisPermissionStudentImport(schoolId, classId, this.#list());
    };
    await this.actions.run('preview', preview, textKey('The list could not be read. Try again.'));
  }

  async commitImport() {
    const { schoolId, classId } = this.#workspace;
    if (!this.#hasClass()) return;
    const commit = async () => {
      // What a preview has promised must not look like what has happened.
      this.imported = undefined;
      this.parentLinks = [];
      // Taken once, so that what is remembered as done is what was sent, even if somebody types on
      // during the request.
      const list = this.#list();
      const result = await commitTarnisPermissionStudentImport(schoolId, classId, list);
      this.imported = result;
      // With mistakes left, #done keeps its old value and openList still reports the text as
      // unfinished.
      if (!result.error_count) this.#done = list.csv_text.trim();
      await this.#workspace.load();
      await this.#inviteParents(result);
      const { created_count = 0, updated_count = 0, pending_count = 0 } = result;
      const { error_count: errors = 0 } = result;
      // With 2 created, 1 updated and 1 mistake, count is 3 and the message names 3 imported and 1
      // left out. With none of these but 4 pending, it says that 4 were asked. With nothing at all
      // the action fails, while the result stays in imported to show the rows.
      const count = created_count + updated_count;
      if (!count && !pending_count)
        throw textKey('No student was imported. Correct the rows with mistakes first.');
      const { t } = get(i18n);
      if (!count) {
        const asked = { count: pending_count };
        return t('{{count}} students were asked whether they want to join', asked);
      }
      return errors
        ? t('{{count}} students imported. Rows left out because of mistakes: {{errors}}', {
            count,
            errors,
          })
        : t('{{count}} students imported', { count });
    };
    await this.actions.run('import', commit, textKey('The students were not imported. Try again.'));
  }

  async #inviteParents({ rows = [] }: StudentImportResult) {
    // Rows that brought in no student, or lack one of the two addresses, get no invitation.
    const pairs = rows
      .filter(({ status }) => status === 'created' || status === 'updated')
      .map(({ email = '', parent_email = '' }) => [email.trim(), parent_email.trim()])
      .filter(([student, parent]) => student && parent);
    this.parentLinks = await Promise.all(
      pairs.map(async ([student_email, parent_email]): Promise<ParentLinkResult> => {
        // Each pair catches its own failure, so Promise.all doesn't reject: one bad address
        // neither stops the other invitations nor turns a finished import into a failed one.
        try {
          const student = await findByEmail(student_email);
          if (!student) throw textKey('student not found');
          await inviteStudentParent(student.id, { parent_email });
          return { student_email, parent_email, ok: true };
        } catch (failure) {
          return { student_email, parent_email, ok: false, error: toErrorMessage(failure) };
        }
      }),
    );
  }

  /**
   * An overtaken search gives undefined, while one that found nobody gives null. findStudent
   * relies on that difference.
   */
  readonly #find = latest(findByEmail);

  async findStudent() {
    this.student = undefined;
    this.studentError = '';
    const email = this.studentQuery.trim();
    if (!email) return;
    try {
      const found = await this.#find(email);
      // Overtaken by another search, or by what has been typed since.
      if (found === undefined || this.studentQuery.trim() !== email) return;
      if (found) this.student = found;
      else this.studentError = textKey('student not found');
    } catch (failure) {
      this.studentError = toErrorMessage(failure);
    }
  }
}

async function findPeople(words: string) {
  const answer = await searchUsers(readSessionToken(), words);
  // The search answers with a bare list or with one under users. Callers get a list either way.
  return Array.isArray(answer) ? answer : answer.users;
}

async function findByEmail(email: string) {
  const wanted = email.toLowerCase();
  const users = await findPeople(wanted);
  // Only the exact address counts, whatever else the search brings, so no invitation goes to a
  // similar one. The null must stay: undefined would read as overtaken in findStudent.
  return users.find((person) => person.email?.toLowerCase() === wanted) ?? null;
}
