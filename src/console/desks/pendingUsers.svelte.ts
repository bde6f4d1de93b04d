import {
  activateTarnisEducationPendingUser,
  listTarnisSchoolPendingUsers,
} from '#api/education.ts';
import { toErrorMessage } from '#api/errorText.ts';
import { Answer } from '#base/answer.svelte.ts';
import { textKey } from '#base/textKey.ts';
import { toast } from '#components/common/toast.ts';

/** Who has registered and waits to be let in by the school. */
export class PendingUsers {
  readonly answer = new Answer(() => listTarnisSchoolPendingUsers(this.#schoolId));
  readonly #schoolId: string;

  constructor(schoolId: string) {
    this.#schoolId = schoolId;
    if (schoolId) void this.answer.load();
  }

  /** `done` is said once the account is open. */
  approvePendingUser = async (userId: string, done: string) => {
    try {
      await activateTarnisEducationPendingUser(userId, this.#schoolId);
      toast.success(done);
      await this.answer.load();
    } catch (failure) {
      toast.error(toErrorMessage(failure, textKey('Failed to activate account')));
    }
  };
}
