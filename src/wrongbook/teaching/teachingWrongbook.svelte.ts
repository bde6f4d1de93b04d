import { get } from 'svelte/store';
import {
  addWrongbookItemFeedback,
  deleteWrongbookItemFeedback,
  getStudentWrongbook,
  listTeacherClassrooms,
  listTeacherClassroomStudents,
  type TeacherFeedback,
  updateWrongbookItemFeedback,
} from '#api/corrections.ts';
import { toErrorMessage } from '#api/errorText.ts';
import { Answer } from '#base/answer.svelte.ts';
import { textKey } from '#base/textKey.ts';
import { toast } from '#components/common/toast.ts';
import { i18n } from '#locales/i18n.ts';

/** The students of a teacher, their mistakes, and the notes on them. Only the newest choice counts. */
export class TeachingWrongbook {
  readonly classrooms = new Answer(async () => (await listTeacherClassrooms()).classrooms ?? []);
  classroomId = $state('');
  readonly students = new Answer(
    async () => (await listTeacherClassroomStudents(this.classroomId)).students ?? [],
  );
  studentId = $state('');
  readonly wrongbooks = new Answer(
    async () => (await getStudentWrongbook(this.studentId)).wrongbooks ?? [],
  );

  /** What is being written, by the mistake that a note is for, or by the note that is changed. */
  readonly drafts = $state<Record<string, string>>({});
  /** The note that is being changed. */
  edited = $state.raw<string>();
  /** The mistake whose note is on its way. Others wait for it. */
  busyItem = $state('');

  /** Shows whom the page's address names; without a class, the first one. */
  async show(classroomId: string, studentId: string) {
    if (!this.classrooms.value && !(await this.classrooms.load())) return;
    const known = this.classrooms.value ?? [];
    const { id = '' } = known.find(({ id }) => id === classroomId) ?? known[0] ?? {};
    if (id && id !== this.classroomId) {
      this.classroomId = id;
      void this.students.reset();
    }
    if (studentId === this.studentId) return;
    this.studentId = studentId;
    this.edited = undefined;
    if (studentId) await this.wrongbooks.reset();
    else this.wrongbooks.clear();
  }

  /** Students go on while somebody reads here. */
  renew() {
    if (!this.busyItem) void Promise.all([this.students.renew(), this.wrongbooks.renew()]);
  }

  async add(itemId: string) {
    const content = this.drafts[itemId]?.trim();
    if (!content) return;
    const isSent = await this.#change(itemId, textKey('Feedback saved'), () =>
      addWrongbookItemFeedback(itemId, content),
    );
    // What was typed meanwhile is the next note.
    if (isSent && this.drafts[itemId]?.trim() === content) this.drafts[itemId] = '';
  }

  async save(itemId: string) {
    const noteId = this.edited ?? '';
    const content = this.drafts[noteId]?.trim();
    if (content === undefined) return this.stopEditing();
    if (!content) return;
    const isSaved = await this.#change(itemId, textKey('Feedback updated'), () =>
      updateWrongbookItemFeedback(itemId, noteId, content),
    );
    if (isSaved && this.edited === noteId) this.stopEditing();
  }

  /** Only what was changed is a draft: a note may be newer by the time it is opened again. */
  rewrite({ id, content }: TeacherFeedback, text: string) {
    if (text === content) delete this.drafts[id];
    else this.drafts[id] = text;
  }
  stopEditing = () => {
    delete this.drafts[this.edited ?? ''];
    this.edited = undefined;
  };

  delete = (itemId: string, noteId: string) =>
    this.#change(itemId, textKey('Feedback deleted'), () =>
      deleteWrongbookItemFeedback(itemId, noteId),
    );

  /** Each answer tells all notes on the mistake. */
  async #change(
    itemId: string,
    done: string,
    send: () => Promise<{ feedback?: TeacherFeedback[] }>,
  ) {
    if (this.busyItem) return false;
    this.busyItem = itemId;
    try {
      const { feedback = [] } = await send();
      this.wrongbooks.value = this.wrongbooks.value?.map((book) => ({
        ...book,
        items: book.items?.map((item) =>
          item.id === itemId
            ? { ...item, meta: { ...item.meta, teacher_feedback: feedback } }
            : item,
        ),
      }));
      toast.success(get(i18n).t(done));
      return true;
    } catch (failure) {
      toast.error(toErrorMessage(failure, textKey('Failed to save feedback')));
      return false;
    } finally {
      this.busyItem = '';
    }
  }
}
