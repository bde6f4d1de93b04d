import { damp, FingerSpeed } from '#components/common/fingerMotion.ts';

/** Moves below this many pixels are a trembling finger. */
const SLACK = 10;

/** A sheet pulled down by its handle: it follows the finger, and a far or fast pull closes it. */
export class SheetDrag {
  #height: () => number;
  #pointer: { startY: number; speed: FingerSpeed } | undefined;

  /** Pixels below the sheet's place; a little above it when pulled upwards. */
  offset = $state(0);
  dragging = $state(false);
  /** From 0 in its place to 1 gone. */
  readonly progress = $derived.by(() => Math.min(1, Math.max(0, this.offset / this.#range)));

  constructor(height: () => number | undefined) {
    this.#height = () => height() ?? 320;
  }

  get #range() {
    return Math.max(this.#height(), 240);
  }

  reset() {
    this.#pointer = undefined;
    this.dragging = false;
    this.offset = 0;
  }

  press(y: number, now: number) {
    this.#pointer = { startY: y, speed: new FingerSpeed(y, now) };
  }

  /** True once the sheet follows the pointer. */
  move(y: number, now: number): boolean {
    const pointer = this.#pointer;
    if (!pointer) return false;
    const travel = y - pointer.startY;
    if (!this.dragging && Math.abs(travel) < SLACK) return false;
    this.dragging = true;
    pointer.speed.move(y, now);
    this.offset = travel < 0 ? damp(travel, this.#range) : travel;
    return true;
  }

  /** True when the pull was far or fast enough to close; otherwise the sheet goes back. */
  release(now: number): boolean {
    const pointer = this.#pointer;
    this.#pointer = undefined;
    if (!pointer || !this.dragging) return false;
    const landing = this.offset + pointer.speed.read(now) * 180;
    this.dragging = false;
    const closes = landing > Math.max(96, 0.28 * this.#height());
    this.offset = closes ? Math.max(this.offset, landing) : 0;
    return closes;
  }
}
