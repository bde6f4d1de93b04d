/*
 * Turns pointer presses, movements and releases into changes of an editor's crop. A press chooses
 * between drag and pinch and keeps the crop of that moment; each movement is then worked out
 * afresh from that starting crop, so rounding and limits do not add up along the way. Releasing
 * ends the gesture, and the grid lines go out shortly after. The layout callback links screen and
 * picture pixels and is asked again at each use.
 */
import type { CropEditor } from '#components/common/pictures/cropEditor.svelte.ts';
import {
  cropHandleAt,
  cursorOf,
  moveCropRect,
  pinchCropRect,
  resizeCropRect,
  type CropHandle,
  type CropRect,
} from '#components/common/pictures/cropGeometry.ts';

interface Point {
  x: number;
  y: number;
}

/** Where the picture lies on the screen, and how much smaller. */
export interface CropLayout {
  left: number;
  top: number;
  /**
   * Screen pixels per picture pixel: at 0.5 a picture pixel takes half a pixel of the screen.
   */
  scale: number;
}

interface Drag {
  handle: CropHandle;
  from: Point;
  rect: CropRect;
}

interface Pinch {
  fingers: number[];
  distance: number;
  rect: CropRect;
}

const GRID_STAYS = 600;

const distance = ([a, b]: Point[]) => Math.hypot(a.x - b.x, a.y - b.y);

/** One finger moves and resizes the crop, two pinch it. Points are those of the crop area. */
export class CropGesture {
  #editor: CropEditor;
  #layout: () => CropLayout;
  /**
   * The pointers now pressed, in the order they came down.
   */
  #pointers = new Map<number, Point>();
  #drag: Drag | undefined;
  #pinch: Pinch | undefined;
  #resting: ReturnType<typeof setTimeout> | undefined;

  /** The person is at work: lines show the thirds. */
  active = $state(false);
  cursor = $state('default');

  constructor(editor: CropEditor, layout: () => CropLayout) {
    this.#editor = editor;
    this.#layout = layout;
  }

  down(id: number, point: Point) {
    this.#pointers.set(id, point);
    const { rect } = this.#editor;
    // The pinch starts from the crop as the drag left it. A third finger enters neither branch and
    // so leaves the pinch as it is.
    if (this.#pointers.size === 2) {
      this.#drag = undefined;
      this.#pinch = {
        fingers: [...this.#pointers.keys()],
        distance: distance([...this.#pointers.values()]),
        rect,
      };
      this.#begin();
    } else if (this.#pointers.size === 1) {
      const handle = this.#handleAt(point);
      // The pointer stays in the map, so a first finger outside the crop can still become half of
      // a pinch.
      if (handle === 'none') return;
      this.#drag = { handle, from: point, rect };
      this.#begin();
    }
  }

  move(id: number, point: Point) {
    // A hovering mouse also moves; if it were added here, the next press would count as a second
    // finger.
    if (this.#pointers.has(id)) this.#pointers.set(id, point);
    if (this.#pinch) this.#followPinch(this.#pinch);
    else if (this.#drag) this.#followDrag(this.#drag, point);
    else this.cursor = cursorOf(this.#handleAt(point));
  }

  up(id: number) {
    this.#pointers.delete(id);
    // While two fingers remain the pinch goes on. Once it ends, the finger left over does nothing
    // until there is a new press.
    if (this.#pinch && this.#pointers.size >= 2) return;
    if (this.#pinch || this.#drag) this.rest();
    this.#pinch = undefined;
    this.#drag = undefined;
  }

  /** The lines stay for a moment after the last change. */
  rest() {
    this.active = true;
    clearTimeout(this.#resting);
    this.#resting = setTimeout(() => (this.active = false), GRID_STAYS);
  }

  /**
   * Stops a timer left from the previous gesture, which would hide the lines in the middle of this
   * one. The editor records before the first change; a drag that turns into a pinch records twice.
   */
  #begin() {
    clearTimeout(this.#resting);
    this.active = true;
    this.#editor.record();
  }

  /**
   * The crop is converted to the screen, not the point to the picture, so that the reach of a
   * handle is the same at any scale.
   */
  #handleAt({ x, y }: Point) {
    const { left, top, scale } = this.#layout();
    const { rect } = this.#editor;
    return cropHandleAt(x, y, {
      x: left + rect.x * scale,
      y: top + rect.y * scale,
      width: rect.width * scale,
      height: rect.height * scale,
    });
  }

  #followPinch({ fingers, distance: start, rect }: Pinch) {
    // A pinching finger that has been lifted drops out here, and the crop then rests. A starting
    // distance of 0 would make the scale infinite or NaN.
    const points = fingers.flatMap((id) => this.#pointers.get(id) ?? []);
    if (points.length < 2 || start === 0) return;
    const { ratio, size } = this.#editor;
    this.#editor.setRect(pinchCropRect(rect, distance(points) / start, ratio, size));
  }

  #followDrag({ handle, from, rect }: Drag, point: Point) {
    const { scale } = this.#layout();
    // At scale 0.5, 20 pixels on the screen are 40 in the picture.
    const [dx, dy] = [(point.x - from.x) / scale, (point.y - from.y) / scale];
    const { ratio, size } = this.#editor;
    this.#editor.setRect(
      handle === 'move'
        ? moveCropRect(rect, dx, dy, size)
        : resizeCropRect(rect, dx, dy, handle, ratio, size),
    );
  }
}
