import {
  gradeHomework,
  type HomeworkGrading,
  type HomeworkSubmission,
} from '#api/learning/homework.ts';
import { keepDraft } from '#components/common/keepDraft.svelte.ts';
import { HomeworkFiles } from '#study/homeworkFiles.svelte.ts';

/** Homework that is still to be graded: files, pasted text, or both. */
export class HomeworkDraft {
  readonly files = new HomeworkFiles();
  title = $state('');
  text = $state('');

  /** Called while a component starts; `place` says which homework it is. */
  keep(place: string) {
    keepDraft(
      `homework-${place}`,
      () => !this.isEmpty && { title: this.title, text: this.text, files: this.files.list },
      ({ title, text, files }) => {
        this.title = title;
        this.text = text;
        this.files.list = files;
      },
    );
  }

  get isEmpty() {
    return !this.files.list.length && !this.text.trim();
  }

  /** What is added or typed meanwhile waits for the next time. */
  async grade(request: Omit<HomeworkGrading, 'file_ids' | 'text'>): Promise<HomeworkSubmission> {
    const { text } = this;
    const file_ids = this.files.list.map(({ id }) => id);
    const submission = await gradeHomework({ ...request, file_ids, text });
    this.files.drop(file_ids);
    if (this.text === text) this.text = '';
    return submission;
  }
}
