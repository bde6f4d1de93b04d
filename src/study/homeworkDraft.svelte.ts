import { get } from 'svelte/store';
import {
  gradeHomework,
  type HomeworkGrading,
  type HomeworkSubmission,
} from '#api/learning/homework.ts';
import { models } from '#app/stores.ts';
import { isImageFile } from '#base/files.ts';
import { textKey } from '#base/textKey.ts';
import { keepDraft } from '#components/common/keepDraft.svelte.ts';
import { capableModels } from '#composer/uploadRules.ts';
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
    // Another model may have been chosen since the files were uploaded.
    const sees = capableModels([request.model_id], 'vision', get(models)).length > 0;
    if (!sees && this.files.list.some(isImageFile))
      throw textKey('Selected model(s) do not support image inputs');
    const { text } = this;
    const file_ids = this.files.list.map(({ id }) => id);
    const submission = await gradeHomework({ ...request, file_ids, text });
    this.files.drop(file_ids);
    if (this.text === text) this.text = '';
    return submission;
  }
}
