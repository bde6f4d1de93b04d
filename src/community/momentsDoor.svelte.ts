import { get } from 'svelte/store';
import { goto } from '$app/navigation';
import { signInUrlFor } from '#app/inAppPath.ts';
import { momentsStore } from '#community/momentsStore.ts';

/** How a page of the community opens: it learns who is there, or sends them to sign in. */
export class MomentsDoor {
  isOpening = $state(true);
  /** As the store keeps it. */
  error = $state('');
  readonly #prepare: () => unknown;

  /** `prepare` fetches what the page shows besides. It answers for its own failures. */
  constructor(prepare: () => unknown = () => {}) {
    this.#prepare = prepare;
  }

  /** Once it gives true, the kept draft is there. */
  open = async (force = false): Promise<boolean> => {
    this.isOpening = true;
    this.error = '';
    const isOpen = await momentsStore.hydrateBootstrap(force);
    const { authenticated, error } = get(momentsStore);
    if (isOpen) await this.#prepare();
    else if (authenticated) this.error = error;
    else {
      await goto(signInUrlFor(location));
      return false;
    }
    this.isOpening = false;
    return isOpen;
  };
}
