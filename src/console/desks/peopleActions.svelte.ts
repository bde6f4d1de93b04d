/*
 * Holds the forms about one student and about delegations, and turns them into requests that run
 * through the shared ConsoleLists. selectProfile fills both student forms; the askTo methods go
 * through #ask, which freezes the request and puts a question on the console, and the step runs
 * only when that question does. #unedited is what the edit form is compared with, so each step
 * that changes a class has to update it together with the forms. Graduating remembers the class in
 * #leftClass, and unfreezing uses it to put the student back.
 */
import {
  createTarnisEducationDelegation,
  freezeTarnisEducationAiChat,
  graduateTarnisEducationProfile,
  resetTarnisEducationAccountPassword,
  revokeTarnisEducationDelegation,
  unfreezeTarnisEducationAiChat,
  upsertTarnisEducationProfile,
  type EducationDelegation,
  type EducationProfile,
} from '#api/education.ts';
import { changesIn } from '#base/records.ts';
import { textKey } from '#base/textKey.ts';
import type { ConsoleLists, Question } from '#console/consoleLists.svelte.ts';
import { filled, toggleListValue } from '#console/deskFields.ts';

const NOBODY = { user_id: '', school_class_id: '', status_source: 'manual_freeze', reason: '' };
const NO_PROFILE = { user_id: '', student_no: '', school_class_id: '', login_account: '' };

/**
 * The request is a loose object because the steps pick different fields from it.
 */
type Step = (userId: string, request: object) => Promise<unknown>;

/** Acts on one student at a time, and hands rights over students to teachers. */
export class PeopleActions {
  profileActionForm = $state({ ...NOBODY });
  profileEditForm = $state({ ...NO_PROFILE });
  delegationForm = $state({
    delegatee_email: '',
    class_id: '',
    max_users_monthly: '',
    expires_at: '',
  });
  delegatedPermissions = $state.raw(['create_student']);
  /**
   * The edit form's values as last loaded or saved. It is plain, not reactive, as it is read only
   * when something is done.
   */
  #unedited = NO_PROFILE;
  /** Who has just left school, and from which class: whoever takes that back wants them there again. */
  readonly #leftClass = new Map<string, string>();
  /** Whom the forms were filled for. */
  #chosen = $state.raw({ userId: '', name: '' });
  readonly #console: ConsoleLists;

  constructor(owner: ConsoleLists) {
    this.#console = owner;
  }

  /**
   * #unedited keeps its old values, but #classOf no longer reaches them: the emptied edit form
   * matches no student until the next selectProfile. The remembered classes belong to the school
   * that is left, so they go too.
   */
  leaveSchool() {
    this.profileActionForm = { ...NOBODY };
    this.profileEditForm = { ...NO_PROFILE };
    this.delegationForm.class_id = '';
    this.#leftClass.clear();
  }

  /** Whether the reader may do anything about a student of this class. */
  mayAct = (classId: string | null) =>
    (['freeze_student', 'reset_student_password', 'transfer_student'] as const).some((power) =>
      this.#console.may(power, classId),
    );
  /** The student by name, as long as nobody has typed another id. */
  get studentName() {
    // Once another id is typed, that id itself is shown, so a question never names the previously
    // chosen student.
    const userId = this.profileActionForm.user_id.trim();
    return userId === this.#chosen.userId ? this.#chosen.name : userId;
  }

  selectProfile = (profile: EducationProfile) => {
    const { user, student_no, school_class_id, login_account } = profile;
    // An empty user_id falls through to the id of the user as well, which ?? would not do.
    const userId = profile.user_id || user?.id || '';
    this.#chosen = { userId, name: user?.name || login_account || userId };
    this.profileActionForm.user_id = userId;
    this.profileActionForm.school_class_id = school_class_id ?? '';
    this.#unedited = {
      user_id: userId,
      student_no: student_no ?? '',
      school_class_id: school_class_id ?? '',
      login_account: login_account ?? '',
    };
    // A new form object each time, even for the same student: saveProfileEdit compares it by
    // identity to notice that a form was opened while it waited.
    this.profileEditForm = { ...this.#unedited };
    this.#console.onSelectDesk('people');
  };

  /** The class of the student whom the forms are about. */
  #classOf = (userId: string) =>
    userId === this.profileEditForm.user_id ? this.#unedited.school_class_id : undefined;
  /**
   * Brings the forms in line after a step has changed the class. #unedited moves along, otherwise
   * the next save would send the class as if it had been edited by hand.
   */
  #showClass(userId: string, school_class_id: string) {
    // undefined means that the forms are about somebody else, while '' is a known student without
    // a class. Testing for falsy values would mix up the two.
    if (this.#classOf(userId) === undefined) return;
    this.#unedited = { ...this.#unedited, school_class_id };
    this.profileEditForm.school_class_id = school_class_id;
    if (this.profileActionForm.user_id.trim() === userId)
      this.profileActionForm.school_class_id = school_class_id;
  }

  askToFreeze = () =>
    this.#ask(
      textKey('Freeze AI Chat'),
      '将冻结该学生的 AI 问答，不影响登录。',
      (id, request) =>
        freezeTarnisEducationAiChat(id, {
          ...request,
          status_source: this.profileActionForm.status_source,
        }),
      textKey('Education profile frozen'),
    );
  askToUnfreeze = () =>
    this.#ask(
      textKey('Unfreeze AI Chat'),
      '将恢复该学生的 AI 问答。',
      async (user_id, request: { school_id?: string }) => {
        // Only a student who is open in the edit form and known to have no class is put back.
        // After graduating from class 'c7' the form holds '', so 'c7' is found here; for a student
        // who has a class, or isn't open, this is false and unfreezing is all that happens. It is
        // read before the request, as the form may change while waiting.
        const school_class_id = this.#classOf(user_id) === '' && this.#leftClass.get(user_id);
        await unfreezeTarnisEducationAiChat(user_id, request);
        if (!school_class_id) return;
        const { school_id } = request;
        await upsertTarnisEducationProfile({ user_id, school_id, school_class_id });
        // Forgotten only after the class is restored, so that a failed upsert leaves it for
        // another try.
        this.#leftClass.delete(user_id);
        this.#showClass(user_id, school_class_id);
      },
      textKey('Education profile unfrozen'),
      'default',
    );
  askToGraduate = () =>
    this.#ask(
      textKey('Graduate Student'),
      '毕业后学生变为校友，账号不会被删除。',
      async (userId, request) => {
        // Has to be read before #showClass empties it, and before waiting, while the form is still
        // about this student.
        const left = this.#classOf(userId);
        await graduateTarnisEducationProfile(userId, request);
        // An unknown or empty class isn't stored, so graduating the same student twice doesn't
        // overwrite the class remembered the first time.
        if (left) this.#leftClass.set(userId, left);
        this.#showClass(userId, '');
      },
      textKey('Education profile graduated'),
    );
  askToResetPassword = () =>
    this.#ask(
      textKey('Reset Password'),
      '将生成并显示一个新密码，原密码立即失效。',
      async (id, { school_id }: { school_id?: string }) => {
        // The new password exists only in this answer as far as the console is concerned, so it
        // goes straight to showCredential. Without an email the id stands in for it.
        const answer = await resetTarnisEducationAccountPassword(id, {
          school_id,
          force_password_change: true,
        });
        const { user, initial_password, password = '' } = answer;
        this.#console.showCredential({
          email: user?.email ?? id,
          name: user?.name,
          password: initial_password ?? password,
        });
      },
      textKey('Education account password reset'),
    );

  /** What was asked about one student never reaches another, whatever is typed meanwhile. */
  #ask(
    title: string,
    message: string,
    step: Step,
    success: string,
    variant: Question['variant'] = 'danger',
  ) {
    // Copied out of the form now, since run is called later. The id, school, class and reason are
    // those from when the question was asked; an empty class or reason is left out.
    const { user_id, school_class_id, reason } = this.profileActionForm;
    const userId = user_id.trim();
    // With no id, or only blanks, no question is opened.
    if (!userId) return;
    const request = {
      school_id: this.#console.selectedSchoolId,
      ...filled({ school_class_id, reason }),
    };
    this.#console.question = {
      title,
      message,
      confirmLabel: title,
      variant,
      about: this.studentName,
      run: () => this.#console.runConsoleAction(() => step(userId, request), success),
    };
  }

  /**
   * Only what was changed: a colleague may have moved the student since the list was read. An emptied field is
   * emptied on the service, too.
   */
  saveProfileEdit = async () => {
    // The form object is kept to be compared after the request: selectProfile and leaveSchool put
    // a new object in its place.
    const form = this.profileEditForm;
    // fields is a copy from before the request. It becomes the new #unedited, so what is typed
    // during the save still counts as a change next time.
    const { user_id, ...fields } = form;
    if (!user_id) return;
    const changes = Object.entries(changesIn(fields, this.#unedited));
    await this.#console.runConsoleAction(async () => {
      await upsertTarnisEducationProfile({
        user_id,
        school_id: this.#console.selectedSchoolId,
        ...Object.fromEntries(changes.map(([name, value]) => [name, value.trim() || null])),
      });
      // Another student may have been opened meanwhile.
      if (form === this.profileEditForm) this.#unedited = { user_id, ...fields };
      // The action form can be about a different student than the edit form, so it takes over the
      // class only when its id matches.
      if (this.profileActionForm.user_id.trim() === user_id)
        this.profileActionForm.school_class_id = fields.school_class_id;
    }, textKey('Education profile saved'));
  };

  toggleDelegationPermission = (permission: string) => {
    // toggleListValue returns a new list. The state is raw, so only an assignment updates the
    // page; changing the list in place would not.
    this.delegatedPermissions = toggleListValue(this.delegatedPermissions, permission);
  };
  createDelegation = async () => {
    const { delegatee_email, class_id, max_users_monthly, expires_at } = this.delegationForm;
    await this.#console.runConsoleAction(async () => {
      // A limit that is empty, 0 or not a number is sent as undefined. Date.parse gives
      // milliseconds and the request takes seconds: '1970-01-02' is 86400000, which becomes 86400.
      await createTarnisEducationDelegation({
        school_id: this.#console.selectedSchoolId,
        ...filled({ class_id, delegatee_email }),
        permissions: this.delegatedPermissions,
        max_users_monthly: Number(max_users_monthly) || undefined,
        expires_at: expires_at ? Math.floor(Date.parse(expires_at) / 1000) : undefined,
      });
      // The class, permissions, limit and expiry stay, so the same rights can be given to the next
      // teacher. A failed request keeps the address as well.
      this.delegationForm.delegatee_email = '';
    }, textKey('Education delegation created'));
  };
  revokeDelegation = ({ id, delegatee_email }: EducationDelegation) => {
    this.#console.question = {
      title: textKey('Revoke'),
      message: '撤销后该教师立即失去被委托的权限，需重新创建委托。确认撤销？',
      confirmLabel: textKey('Revoke'),
      variant: 'danger',
      about: delegatee_email,
      run: () =>
        this.#console.runConsoleAction(
          () => revokeTarnisEducationDelegation(id),
          textKey('Education delegation revoked'),
        ),
    };
  };
}
