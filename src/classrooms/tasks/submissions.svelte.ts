import { SvelteMap } from 'svelte/reactivity';
import {
  listAssignmentSubmissions,
  type AssignmentSubmission,
} from '#api/learning/classroomTasks.ts';
import { Answer } from '#base/answer.svelte.ts';

/** Submissions by their assignment: a late answer never shows under another one. */
export class Submissions {
  readonly #answers = new SvelteMap<string, Answer<AssignmentSubmission[]>>();

  /** Unset until they were asked for. */
  of = (assignmentId = '') => this.#answers.get(assignmentId);

  load = async (assignmentId: string | undefined) => {
    if (!assignmentId) return;
    const answer =
      this.of(assignmentId) ?? new Answer(() => listAssignmentSubmissions(assignmentId));
    this.#answers.set(assignmentId, answer);
    return answer.load();
  };

  /** What somebody has just handed in shows at once, whatever is still on its way. */
  put(assignmentId: string, submission: AssignmentSubmission) {
    const answer = this.of(assignmentId);
    if (!answer) return;
    const others = (answer.value ?? []).filter(({ user_id }) => user_id !== submission.user_id);
    answer.value = [submission, ...others];
  }
}
