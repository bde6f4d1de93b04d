import { toErrorMessage } from '#api/errorText.ts';
import { deleteMobileMeDevice, getMobileMeDevices } from '#api/people.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { Answer } from '#base/answer.svelte.ts';
import { textKey } from '#base/textKey.ts';
import { toast } from '#components/common/toast.ts';

/** Where the person is signed in, and how they sign out there. */
export class LoginDevices {
  readonly answer = new Answer(() => getMobileMeDevices(readSessionToken()));
  /** The id of the one that is being signed out. */
  removing = $state('');

  async remove(id: string) {
    if (this.removing) return;
    this.removing = id;
    try {
      const answer = await deleteMobileMeDevice(readSessionToken(), id);
      if (!answer?.revoked) return toast.info('Reveru Vu - Device cannot be revoked');
      toast.success('Reveru Vu - Device revoked');
      await this.answer.load();
    } catch (failure) {
      toast.error(toErrorMessage(failure, textKey('Failed to delete')));
    } finally {
      this.removing = '';
    }
  }
}
