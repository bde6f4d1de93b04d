/*
 * Turns a downward drag at the top of the page into a damped distance, and runs the given refresh
 * if the finger lifts far enough. The start of a touch sets the origin, moves measure from it, and
 * the end decides. While a refresh runs, moves and further ends change nothing.
 */
import { motionDuration } from '#app/motion.ts';
import { wait } from '#base/idle.ts';

const FARTHEST = 80;
export const RELEASE_AT = 60;

/** A finger that pulls the page down from its very top loads it afresh. */
export class PullDown {
  /** Pixels. */
  distance = $state(0);
  #start: number | undefined;
  #refresh: () => Promise<unknown>;
  #refreshing = false;

  /** `refresh` never rejects. */
  constructor(refresh: () => Promise<unknown>) {
    this.#refresh = refresh;
  }

  readonly ontouchstart = ({ touches }: TouchEvent) => {
    this.#start = window.scrollY === 0 ? touches[0].clientY : undefined;
  };

  readonly ontouchmove = ({ touches }: TouchEvent) => {
    if (window.scrollY > 0 || this.#start === undefined || this.#refreshing) return;
    const travel = Math.max(0, touches[0].clientY - this.#start);
    // A travel of 100 gives 45; release needs more than about 133.
    this.distance = Math.min(FARTHEST, travel * 0.45);
  };

  readonly ontouchend = async () => {
    this.#start = undefined;
    if (this.#refreshing) return;
    if (this.distance > RELEASE_AT) {
      this.#refreshing = true;
      await this.#refresh();
      await wait(motionDuration(150));
      this.#refreshing = false;
    }
    this.distance = 0;
  };
}
