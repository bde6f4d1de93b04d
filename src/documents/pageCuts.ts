/** What a page must not end in, from `top` to `bottom`. */
export interface PaperBox {
  top: number;
  bottom: number;
}

/**
 * Where the pages of something `height` high begin. None is higher than `page`. A page ends above what
 * it would cut through, unless that is higher than a page itself: then only what stands inside counts.
 */
export function findPdfPageCuts(height: number, page: number, boxes: PaperBox[]): number[] {
  const whole = boxes.filter(({ top, bottom }) => bottom - top <= page);
  const cuts = [0];
  for (let start = 0; start + page < height; cuts.push(start)) {
    const near = whole.filter(
      ({ top, bottom }) => top > start + 1 && bottom > start && top < start + page,
    );
    let end = start + page;
    for (let box; (box = near.find(({ top, bottom }) => top < end && end < bottom));) end = box.top;
    start = end;
  }
  return cuts;
}
