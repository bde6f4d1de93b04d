/** How far something still follows a finger that pulls it beyond its room. */
export const damp = (travel: number, room: number) =>
  (travel * room * 0.55) / (room + 0.55 * Math.abs(travel));

/** Milliseconds after which a finger counts as resting. */
const REST = 80;

/** How fast a finger moves along one axis, in pixels a millisecond. */
export class FingerSpeed {
  #at: number;
  #time: number;
  #speed = 0;

  constructor(at: number, now: number) {
    this.#at = at;
    this.#time = now;
  }

  move(at: number, now: number) {
    const speed = (at - this.#at) / Math.max(1, now - this.#time);
    this.#speed = 0.35 * this.#speed + 0.65 * speed;
    this.#at = at;
    this.#time = now;
  }

  read(now: number): number {
    return now - this.#time <= REST ? this.#speed : 0;
  }
}
