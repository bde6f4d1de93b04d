/** Letters that no font of ours has, such as those of Uyghur or Korean names: the device draws them. Lengths are points. */

/** Pixels for each point. */
const SCALE = 4;
/** How far letters reach above and below their line, as shares of their size. */
const [ABOVE, BELOW] = [1.3, 0.7];

const fontOf = (size: number) => `${size * SCALE}px sans-serif`;
let ruler: CanvasRenderingContext2D | null;

export function drawnWidth(text: string, size: number) {
  // The service has no such letters either: whoever asked it makes the document on their device.
  if (!globalThis.document) throw new Error('No font has these letters');
  ruler ??= document.createElement('canvas').getContext('2d')!;
  ruler.font = fontOf(size);
  return Math.max(1, Math.ceil(ruler.measureText(text).width)) / SCALE;
}

/** A PNG, and where it begins above the line. */
export function drawText(text: string, size: number, color: string) {
  const canvas = document.createElement('canvas');
  canvas.width = drawnWidth(text, size) * SCALE;
  canvas.height = Math.ceil((ABOVE + BELOW) * size * SCALE);
  const context = canvas.getContext('2d')!;
  context.font = fontOf(size);
  context.fillStyle = color;
  context.fillText(text, 0, ABOVE * size * SCALE);
  const bytes = atob(canvas.toDataURL().split(',')[1]);
  const png = Uint8Array.from(bytes, (sign) => sign.charCodeAt(0)).buffer;
  return { png, above: ABOVE * size, width: canvas.width / SCALE };
}
