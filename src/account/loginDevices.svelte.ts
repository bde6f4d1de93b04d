import { toErrorMessage } from '#api/errorText.ts';
import { deleteMobileMeDevice, getMobileMeDevices, type LoginDevice } from '#api/people.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { latest } from '#base/latest.ts';
import { textKey } from '#base/textKey.ts';
import { toast } from '#components/common/toast.ts';

/** Where the person is signed in, and how they sign out there. */
export class LoginDevices {
  /** Unset until the service has answered. */
  list = $state.raw<LoginDevice[]>();
  /** A text to translate. */
  error = $state('');
  /** The id of the one that is being signed out. */
  removing = $state('');

  #read = latest(() => getMobileMeDevices(readSessionToken()));

  load = async () => {
    this.error = '';
    try {
      const list = await this.#read();
      if (list) this.list = list;
    } catch (failure) {
      this.list = undefined;
      this.error = toErrorMessage(failure, textKey('Failed to load'));
    }
  };

  async remove(id: string) {
    if (this.removing) return;
    this.removing = id;
    try {
      const answer = await deleteMobileMeDevice(readSessionToken(), id);
      if (!answer?.revoked) return toast.info('Reveru Vu - Device cannot be revoked');
      toast.success('Reveru Vu - Device revoked');
      await this.load();
    } catch (failure) {
      toast.error(toErrorMessage(failure, textKey('Failed to delete')));
    } finally {
      this.removing = '';
    }
  }
}
