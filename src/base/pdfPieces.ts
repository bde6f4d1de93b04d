import { smallText } from '#base/smallText.ts';

/** A piece of a line, as the reader of PDFs finds it. What has no text only marks a place. */
interface Piece {
  str: string;
  height: number;
  transform: number[];
  hasEOL: boolean;
}

const baseline = ({ transform }: Piece) => transform[5];

/**
 * The texts on a page, piece by piece. What is smaller than the text right before it, and set higher or lower, is
 * a power or an index.
 */
export function textPieces(items: object[]): Pick<Piece, 'str' | 'hasEOL'>[] {
  let line: Piece | undefined;
  let isClose = false;
  return items
    .filter((item): item is Piece => 'str' in item)
    .map((piece) => {
      const { str, height, hasEOL } = piece;
      const rise = line && isClose ? (baseline(piece) - baseline(line)) / line.height : 0;
      const isSmall =
        line && height < line.height * 0.9 && Math.abs(rise) > 0.1 && Math.abs(rise) < 0.8;
      isClose = Boolean(str.trim()) && !hasEOL;
      if (isSmall) return { str: smallText(str, rise > 0 ? 'superscript' : 'subscript'), hasEOL };
      if (isClose) line = piece;
      return { str, hasEOL };
    });
}
