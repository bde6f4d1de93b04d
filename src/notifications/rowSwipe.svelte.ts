import { damp, FingerSpeed } from '#components/common/fingerMotion.ts';

/** The width of what lies behind a row. */
export const SWIPE_WIDTH = 96;
const FURTHEST = -1.6 * SWIPE_WIDTH;
/** Moves below this many pixels are a trembling finger. */
const SLACK = 10;

/** Where a row stands while a finger wants it at `x`: beyond its range it gives way less and less. */
export function rubberBandOffset(x: number): number {
  if (x > 0) return damp(x, SWIPE_WIDTH);
  return x < FURTHEST ? FURTHEST + damp(x - FURTHEST, SWIPE_WIDTH) : x;
}

type Finger = Pick<PointerEvent, 'pointerId' | 'clientX' | 'clientY' | 'timeStamp'>;

/** A row pushed to the left, as in a phone's list of messages. */
export class RowSwipe {
  offset = $state(0);
  dragging = $state(false);
  #finger: { id: number; x: number; y: number; from: number; speed: FingerSpeed } | undefined;

  press({ pointerId, clientX, clientY, timeStamp }: Finger) {
    this.#finger = {
      id: pointerId,
      x: clientX,
      y: clientY,
      from: this.offset,
      speed: new FingerSpeed(clientX, timeStamp),
    };
  }

  /** False when the finger scrolls the page instead. */
  move({ pointerId, clientX, clientY, timeStamp }: Finger): boolean {
    const finger = this.#finger;
    if (finger?.id !== pointerId) return true;
    const [across, along] = [clientX - finger.x, clientY - finger.y].map(Math.abs);
    if (!this.dragging) {
      if (across < SLACK && along < SLACK) return true;
      if (along > across) {
        this.#finger = undefined;
        return false;
      }
      this.dragging = true;
    }
    finger.speed.move(clientX, timeStamp);
    this.offset = rubberBandOffset(finger.from + clientX - finger.x);
    return true;
  }

  /** Opens or closes the row; true when the push was strong enough to remove it. */
  release({ pointerId, timeStamp }: Finger): boolean {
    const finger = this.#end(pointerId);
    if (!finger) return false;
    const speed = finger.speed.read(timeStamp);
    const landing = this.offset + 180 * speed;
    if (speed < -0.11 || landing < -1.2 * SWIPE_WIDTH || this.offset < -1.35 * SWIPE_WIDTH)
      return true;
    this.#settle(landing);
    return false;
  }

  /** The system took the finger away: nothing is removed by that. */
  cancel({ pointerId }: Finger) {
    if (this.#end(pointerId)) this.#settle(this.offset);
  }

  /** The finger of a drag that has just ended. */
  #end(pointerId: number) {
    const finger = this.#finger;
    if (finger?.id !== pointerId) return undefined;
    this.#finger = undefined;
    if (!this.dragging) return undefined;
    this.dragging = false;
    return finger;
  }

  #settle(landing: number) {
    this.offset = landing < -0.85 * SWIPE_WIDTH ? -SWIPE_WIDTH : 0;
  }
}
