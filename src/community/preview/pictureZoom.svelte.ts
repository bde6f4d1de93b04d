export interface Point {
  x: number;
  y: number;
}

const LARGEST = 3;
/** What a double tap gives. */
const CLOSE = 2.5;
const STEP = 0.25;
/** Pixels that a picture can be pushed beyond its edges. */
const SLACK = 24;
/** Pixels across the screen that turn to another picture. */
const SWIPE = 40;
/** Two taps so near in time (milliseconds) and place (pixels) are one double tap. */
const DOUBLE_TAP = { time: 300, distance: 24 };

const CENTRE: Point = { x: 50, y: 50 };
const STILL: Point = { x: 0, y: 0 };

const within = (least: number, value: number, most: number) =>
  Math.min(most, Math.max(least, value));
const distanceOf = (one: Point, other: Point) => Math.hypot(one.x - other.x, one.y - other.y);

interface Picture {
  offsetWidth: number;
  offsetHeight: number;
  getBoundingClientRect(): { left: number; top: number; width: number; height: number };
}

/** A picture under fingers, wheel and pointer: how large it is, around which point, and where. */
export class PictureZoom {
  scale = $state(1);
  /** Per cent of the picture. */
  origin = $state.raw(CENTRE);
  /** Pixels of the window. */
  pan = $state.raw(STILL);
  /** It follows a finger. */
  isMoving = $state(false);

  readonly #picture: () => Picture | undefined;
  readonly #screen: () => { width: number; height: number };
  #finger: { start: Point; pan: Point; canTurn: boolean } | undefined;
  #pinch: { distance: number; scale: number } | undefined;
  #tap = { at: STILL, time: -Infinity };

  constructor(
    picture: () => Picture | undefined,
    screen = () => ({ width: innerWidth, height: innerHeight }),
  ) {
    this.#picture = picture;
    this.#screen = screen;
  }

  reset = () => {
    this.scale = 1;
    this.origin = CENTRE;
    this.pan = STILL;
  };

  toggle = (at?: Point) => {
    if (this.scale > 1) this.reset();
    else this.#enlarge(CLOSE, at);
  };

  wheel = (isUp: boolean, at: Point) => this.#enlarge(this.scale + (isUp ? STEP : -STEP), at);

  touch(fingers: Point[]) {
    const [one, other] = fingers;
    if (other) {
      this.#pinch = { distance: distanceOf(one, other), scale: this.scale };
      this.#aim({ x: (one.x + other.x) / 2, y: (one.y + other.y) / 2 });
    } else this.#finger = { start: one, pan: this.pan, canTurn: true };
  }

  move(fingers: Point[]) {
    const [one, other] = fingers;
    if (other && this.#pinch) {
      this.isMoving = true;
      this.#enlarge((distanceOf(one, other) / this.#pinch.distance) * this.#pinch.scale);
    } else if (!other && this.#finger && this.scale > 1) {
      this.isMoving = true;
      const { start, pan } = this.#finger;
      this.#push({ x: pan.x + one.x - start.x, y: pan.y + one.y - start.y });
    }
  }

  /** Gives -1 or 1 when the finger has turned to the previous or next picture. */
  lift(finger: Point, left: Point[], now: number): -1 | 0 | 1 {
    this.isMoving = false;
    const moved = this.#finger;
    this.#finger = undefined;
    if (this.#pinch) {
      this.#pinch = undefined;
      // The finger that stays pushes the picture from where it is now.
      if (left[0]) this.#finger = { start: left[0], pan: this.pan, canTurn: false };
      return 0;
    }
    if (!moved) return 0;
    const [across, along] = [finger.x - moved.start.x, finger.y - moved.start.y];
    if (Math.hypot(across, along) < DOUBLE_TAP.distance) this.#countTap(finger, now);
    const turns =
      this.scale === 1 &&
      moved.canTurn &&
      Math.abs(across) >= SWIPE &&
      Math.abs(across) >= Math.abs(along);
    if (!turns) return 0;
    return across > 0 ? -1 : 1;
  }

  release() {
    this.isMoving = false;
    this.#pinch = this.#finger = undefined;
  }

  #countTap(at: Point, time: number) {
    const isSecond =
      time - this.#tap.time < DOUBLE_TAP.time && distanceOf(at, this.#tap.at) < DOUBLE_TAP.distance;
    this.#tap = isSecond ? { at: STILL, time: -Infinity } : { at, time };
    if (isSecond) this.toggle(at);
  }

  #enlarge(scale: number, at?: Point) {
    if (at) this.#aim(at);
    this.scale = within(1, scale, LARGEST);
    if (this.scale === 1) this.pan = STILL;
    else this.#push(this.pan);
  }

  /** Grows around another point from now on. What is on screen stays where it is. */
  #aim(at: Point) {
    const picture = this.#picture();
    if (!picture) return;
    const { left, top, width, height } = picture.getBoundingClientRect();
    const [before, pan] = [this.origin, this.pan];
    const next =
      width && height
        ? {
            x: within(0, ((at.x - left) / width) * 100, 100),
            y: within(0, ((at.y - top) / height) * 100, 100),
          }
        : CENTRE;
    const { offsetWidth, offsetHeight } = picture;
    this.origin = next;
    this.pan = {
      x: pan.x + ((before.x - next.x) / 100) * (1 - this.scale) * offsetWidth,
      y: pan.y + ((before.y - next.y) / 100) * (1 - this.scale) * offsetHeight,
    };
  }

  /** Puts the picture there, but never further than a little beyond its edges. */
  #push(pan: Point) {
    const { offsetWidth = 0, offsetHeight = 0 } = this.#picture() ?? {};
    const { width, height } = this.#screen();
    const settle = (to: number, origin: number, size: number, room: number) => {
      // The middle has already moved by this much, since the picture grew around another point.
      const shift = (origin / 100 - 0.5) * (1 - this.scale) * size;
      const most = Math.max(0, (size * this.scale - room) / 2) + SLACK;
      return within(-most, to + shift, most) - shift;
    };
    this.pan = {
      x: settle(pan.x, this.origin.x, offsetWidth, width),
      y: settle(pan.y, this.origin.y, offsetHeight, height),
    };
  }
}
