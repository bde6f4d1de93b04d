/**
 * Averages the travel of exactly three fingers and restarts the count after each step.
 */
const STEP = 40;

/** Three fingers to the left undo, to the right redo: one step for every 40 px. */
export class ThreeFingerSwipe {
  #fingers = new Map<number, { from: number; x: number }>();

  down(id: number, x: number) {
    this.#fingers.set(id, { from: x, x });
    // The third finger restarts the count for all, so what the first two travelled alone is
    // dropped.
    if (this.#fingers.size === 3) this.#startHere();
  }

  move(id: number, x: number): 'undo' | 'redo' | undefined {
    const finger = this.#fingers.get(id);
    if (!finger) return;
    finger.x = x;
    if (this.#fingers.size !== 3) return;
    const travels = [...this.#fingers.values()].map(({ from, x }) => x - from);
    const travel = travels.reduce((sum, one) => sum + one, 0) / 3;
    // Exactly 40 px is not yet a step.
    if (Math.abs(travel) <= STEP) return;
    this.#startHere();
    return travel < 0 ? 'undo' : 'redo';
  }

  up(id: number) {
    this.#fingers.delete(id);
  }

  #startHere() {
    for (const finger of this.#fingers.values()) finger.from = finger.x;
  }
}
