import { isComposing } from '#base/composing.ts';

/** Safari sends the Enter that picks a word only after the word is complete. */
const IS_SAFARI = /^(?:(?!chrome|android).)*safari/i;
const SAME_KEY_PRESS = 500;

type KeyPress = Pick<KeyboardEvent, 'isComposing' | 'keyCode' | 'timeStamp'>;

/** Tells the keys that write a Chinese word from those that are meant for the composer. */
export class CompositionGuard {
  #endedAt = -Infinity;
  #sendsEnterLate: boolean;

  constructor(userAgent = navigator.userAgent) {
    this.#sendsEnterLate = IS_SAFARI.test(userAgent);
  }

  /** A word is complete. */
  end({ timeStamp }: { timeStamp: number }) {
    this.#endedAt = timeStamp;
  }

  /** Whether the key belongs to a word. */
  takes(event: KeyPress): boolean {
    const isLate =
      this.#sendsEnterLate && Math.abs(event.timeStamp - this.#endedAt) < SAME_KEY_PRESS;
    if (isLate) this.#endedAt = -Infinity;
    return isLate || isComposing(event);
  }
}
