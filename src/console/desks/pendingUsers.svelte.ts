import {
  activateTarnisEducationPendingUser,
  listTarnisSchoolPendingUsers,
  type PendingEducationUser,
} from '#api/education.ts';
import { toErrorMessage } from '#api/errorText.ts';
import { latest } from '#base/latest.ts';
import { textKey } from '#base/textKey.ts';
import { toast } from '#components/common/toast.ts';

/** Who has registered and waits to be let in by the school. */
export class PendingUsers {
  items = $state.raw<PendingEducationUser[]>([]);
  isLoading = $state(false);
  error = $state('');
  readonly #schoolId: string;
  readonly #read = latest(listTarnisSchoolPendingUsers);

  constructor(schoolId: string) {
    this.#schoolId = schoolId;
    if (schoolId) void this.loadPendingUsers();
  }

  loadPendingUsers = async () => {
    this.isLoading = true;
    this.error = '';
    try {
      const answer = await this.#read(this.#schoolId);
      if (!answer) return;
      this.items = answer.items ?? [];
    } catch (failure) {
      this.items = [];
      this.error = toErrorMessage(failure, textKey('Failed to load pending users'));
    }
    this.isLoading = false;
  };

  /** `done` is said once the account is open. */
  approvePendingUser = async (userId: string, done: string) => {
    try {
      await activateTarnisEducationPendingUser(userId, this.#schoolId);
      toast.success(done);
      await this.loadPendingUsers();
    } catch (failure) {
      toast.error(toErrorMessage(failure, textKey('Failed to activate account')));
    }
  };
}
