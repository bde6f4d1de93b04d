/** Moves below this many pixels are a trembling finger. */
const SLACK = 10;

/** A sheet pulled down by its handle: it follows the finger, and a far or fast pull closes it. */
export class SheetDrag {
  #height: () => number;
  #pointer: { startY: number; lastY: number; time: number; velocity: number } | undefined;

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
    this.#pointer = { startY: y, lastY: y, time: now, velocity: 0 };
  }

  /** True once the sheet follows the pointer. */
  move(y: number, now: number): boolean {
    const pointer = this.#pointer;
    if (!pointer) return false;
    const travel = y - pointer.startY;
    if (!this.dragging && Math.abs(travel) < SLACK) return false;
    this.dragging = true;
    const speed = (y - pointer.lastY) / Math.max(1, now - pointer.time);
    pointer.velocity = 0.35 * pointer.velocity + 0.65 * speed;
    pointer.lastY = y;
    pointer.time = now;
    this.offset =
      travel < 0 ? (travel * this.#range * 0.55) / (this.#range - 0.55 * travel) : travel;
    return true;
  }

  /** True when the pull was far or fast enough to close; otherwise the sheet goes back. */
  release(now: number): boolean {
    const pointer = this.#pointer;
    this.#pointer = undefined;
    if (!pointer || !this.dragging) return false;
    const velocity = now - pointer.time <= 80 ? pointer.velocity : 0;
    const landing = this.offset + velocity * 180;
    this.dragging = false;
    const closes = landing > Math.max(96, 0.28 * this.#height());
    this.offset = closes ? Math.max(this.offset, landing) : 0;
    return closes;
  }
}
