/** How often new text of an answer is shown. Each showing draws the answer anew. */
export interface TextRhythm {
  /** Milliseconds between two showings. */
  interval: number;
  /** That many waiting characters are shown at once. */
  threshold: number;
  /** The text stands inside reasoning that is still being written. */
  reasoning: boolean;
}

const LONG_TEXT = 6000;
const MATH_WINDOW = 2400;
const OPENS_REASONING = /<details\b[^>]*?\stype\s*=\s*["']?reasoning/i;
const CLOSES_DETAILS = /<\/details/i;
const MATH =
  /\$\$|\\(?:[([]|begin\{|frac|sqrt|sum|int|left|right|over|cdot|times|alpha|beta|gamma|theta|pi)/g;

export function textRhythm(text: string): TextRhythm {
  if (OPENS_REASONING.test(text) && !CLOSES_DETAILS.test(text))
    return { interval: 200, threshold: 3000, reasoning: true };
  if (hasHeavyMath(text)) return { interval: 300, threshold: 2200, reasoning: false };
  return { interval: text.length > LONG_TEXT ? 140 : 72, threshold: 1400, reasoning: false };
}

/** Formulas take long to draw. */
function hasHeavyMath(text: string): boolean {
  const signs = text.slice(-MATH_WINDOW).match(MATH) ?? [];
  return signs.length >= 4 || signs.some((sign) => sign === '$$' || sign === '\\[');
}

export function hasCompleteReasoning(text: string): boolean {
  return OPENS_REASONING.test(text) && CLOSES_DETAILS.test(text);
}
