import { get } from 'svelte/store';
import {
  addWrongbookItemFeedback,
  deleteWrongbookItemFeedback,
  getStudentWrongbook,
  listTeacherClassrooms,
  listTeacherClassroomStudents,
  type StudentWrongbook,
  type TeacherClassroom,
  type TeacherFeedback,
  type TeacherStudent,
  updateWrongbookItemFeedback,
} from '#api/corrections.ts';
import { toErrorMessage } from '#api/errorText.ts';
import { latest } from '#base/latest.ts';
import { textKey } from '#base/textKey.ts';
import { toast } from '#components/common/toast.ts';
import { i18n } from '#locales/i18n.ts';

type State = 'loading' | 'failed' | 'loaded';

/** The students of a teacher, their mistakes, and the notes on them. Only the newest choice counts. */
export class TeachingWrongbook {
  state = $state<State>('loading');
  error = $state('');
  classrooms = $state.raw<TeacherClassroom[]>([]);
  classroomId = $state('');

  students = $state.raw<TeacherStudent[]>([]);
  studentsState = $state<State>('loading');
  studentId = $state('');

  wrongbooks = $state.raw<StudentWrongbook[]>([]);
  wrongbooksState = $state<State>('loaded');

  /** What is being written, by mistake. */
  readonly drafts = $state<Record<string, string>>({});
  /** The note that is being changed. */
  edited = $state<{ id: string; text: string }>();
  /** The mistake whose note is on its way. Others wait for it. */
  busyItem = $state('');

  readonly #readStudents = latest(listTeacherClassroomStudents);
  readonly #readWrongbooks = latest(getStudentWrongbook);

  async load() {
    this.state = 'loading';
    try {
      this.classrooms = (await listTeacherClassrooms()).classrooms ?? [];
      if (this.classrooms.length) await this.chooseClassroom(this.classrooms[0].id);
      this.state = 'loaded';
    } catch (failure) {
      this.error = toErrorMessage(failure);
      this.state = 'failed';
    }
  }

  async chooseClassroom(id: string) {
    this.classroomId = id;
    this.#readWrongbooks.cancel();
    this.studentId = '';
    this.students = this.wrongbooks = [];
    this.wrongbooksState = 'loaded';
    this.studentsState = 'loading';
    try {
      const answer = await this.#readStudents(id);
      if (!answer) return;
      this.students = answer.students ?? [];
      this.studentsState = 'loaded';
    } catch (failure) {
      this.studentsState = 'failed';
      toast.error(toErrorMessage(failure, textKey('Failed to load students')));
    }
  }

  async chooseStudent(id: string) {
    this.studentId = id;
    this.wrongbooks = [];
    this.edited = undefined;
    this.wrongbooksState = 'loading';
    try {
      const answer = await this.#readWrongbooks(id);
      if (!answer) return;
      this.wrongbooks = answer.wrongbooks ?? [];
      this.wrongbooksState = 'loaded';
    } catch (failure) {
      this.wrongbooksState = 'failed';
      toast.error(toErrorMessage(failure, textKey('Failed to load wrongbook')));
    }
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
    const edited = this.edited;
    const content = edited?.text.trim();
    if (!edited || !content) return;
    const isSaved = await this.#change(itemId, textKey('Feedback updated'), () =>
      updateWrongbookItemFeedback(itemId, edited.id, content),
    );
    if (isSaved && this.edited === edited) this.edited = undefined;
  }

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
      this.wrongbooks = this.wrongbooks.map((book) => ({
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
