import { SvelteMap } from 'svelte/reactivity';
import {
  listAssignmentSubmissions,
  type AssignmentSubmission,
} from '#api/learning/classroomTasks.ts';
import { toErrorMessage } from '#api/errorText.ts';
import { textKey } from '#base/textKey.ts';

/** Submissions by their assignment: a late answer never shows under another one. */
export class Submissions {
  readonly #lists = new SvelteMap<string, AssignmentSubmission[]>();
  readonly #errors = new SvelteMap<string, string>();

  of = (assignmentId = '') => this.#lists.get(assignmentId) ?? [];
  errorOf = (assignmentId = '') => this.#errors.get(assignmentId) ?? '';

  load = async (assignmentId: string | undefined) => {
    if (!assignmentId) return;
    try {
      this.#lists.set(assignmentId, await listAssignmentSubmissions(assignmentId));
      this.#errors.delete(assignmentId);
    } catch (failure) {
      this.#errors.set(assignmentId, toErrorMessage(failure, textKey('Failed to load')));
    }
  };
}
