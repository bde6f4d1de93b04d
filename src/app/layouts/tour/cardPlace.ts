export type Box = Pick<DOMRect, 'x' | 'y' | 'width' | 'height'>;

const WIDTH = 340;
const HEIGHT = 220;
const GAP = 12;

/** Where the card stands, as styles: below what it tells of, or above it where there is no room. */
export function cardPlace(lit: Box, screen: { width: number; height: number }) {
  const left = `${Math.max(GAP, Math.min(lit.x, screen.width - WIDTH))}px`;
  const end = lit.y + lit.height;
  if (end + HEIGHT < screen.height || lit.y < HEIGHT)
    return { left, top: `${Math.min(end + GAP, screen.height - HEIGHT - 10)}px` };
  return { left, bottom: `${screen.height - lit.y + GAP}px` };
}
