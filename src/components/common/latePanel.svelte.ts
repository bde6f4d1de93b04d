import { toErrorMessage } from '#api/errorText.ts';
import { toast } from '#components/common/toast.ts';

/**
 * What opens beside a trigger. Its code comes when somebody is about to open it, and with the first one the
 * library behind them all: so nothing else imports `bits-ui`.
 */
export class LatePanel<Panel> {
  code = $state.raw<Panel>();
  readonly #load: () => Promise<{ default: Panel }>;

  constructor(load: () => Promise<{ default: Panel }>) {
    this.#load = load;
  }

  /** Pointing at the trigger says nothing of a failure: the press tries again. */
  prepare = () => void this.#take().catch(() => {});

  /** For whoever has pressed. False when the panel can't be had, which is told here. */
  async open(): Promise<boolean> {
    try {
      await this.#take();
      return true;
    } catch (failure) {
      toast.error(toErrorMessage(failure));
      return false;
    }
  }

  async #take() {
    this.code ??= (await this.#load()).default;
  }
}
