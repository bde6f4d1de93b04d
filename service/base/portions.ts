/** How many characters a model reads at once. Enough for a chapter, little enough for every model. */
export const PORTION = 24_000;
/** More of one text than this would keep people waiting, and cost a lot. */
const MOST_PORTIONS = 8;

/** Where a text falls apart: before a numbered question or a heading, between paragraphs, lines, sentences. */
const SEAMS = [
  /^(?=[ \t]{0,8}(?:\d{1,3}[.．、](?!\d)|#{1,6} ))/m,
  /(?<=\n[ \t]{0,8}\n)/,
  /(?<=\n)/,
  /(?<=[。！？!?]|\. )/,
];

/**
 * A text in portions that can be read one by one; what is given in pieces, such as the turns of a chat, falls apart
 * between them. `left` is how many characters nobody reads: whoever waits for the result must hear of it.
 */
export function portionsOf(text: string | string[], length = PORTION, count = MOST_PORTIONS) {
  const portions: string[] = [];
  const whole = [text].flat();
  for (const piece of whole.flatMap((part) =>
    piecesOf(part.slice(0, (count + 1) * length), length),
  )) {
    const last = portions.length - 1;
    if (last >= 0 && portions[last].length + piece.length <= length) portions[last] += piece;
    else portions.push(piece);
  }
  const read = portions.slice(0, count);
  return { portions: read, left: whole.join('').length - read.join('').length };
}

function piecesOf(text: string, length: number, [seam, ...finer] = SEAMS): string[] {
  if (text.length <= length) return [text];
  if (seam) return text.split(seam).flatMap((piece) => piecesOf(piece, length, finer));
  const starts = Array.from({ length: Math.ceil(text.length / length) }, (_, at) => at * length);
  return starts.map((start) => text.slice(start, start + length));
}

/** Passages from all over a text that is too long, others each time. Enough to ask about it, not to know it. */
export function excerptsFrom(text: string, length = PORTION, count = 12) {
  if (text.length <= length) return text;
  const room = Math.floor(text.length / count);
  const size = Math.floor(length / count);
  const excerpts = Array.from({ length: count }, (_, at) => {
    const start = at * room + Math.floor(Math.random() * (room - size));
    const passage = text.slice(start, start + size);
    return passage.slice(passage.indexOf('\n') + 1);
  });
  return excerpts.join('\n\n');
}
