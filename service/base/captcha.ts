import { randomInt } from 'node:crypto';

/** Letters and digits that nobody takes for one another, as strokes of a pen on a field of 10 by 14. */
const STROKES: Record<string, string> = {
  A: '0,14 5,0 10,14|2,9 8,9',
  C: '10,3 8,.6 5,0 2,1.4 0,5 0,9 2,12.6 5,14 8,13.4 10,11',
  D: '0,0 0,14 4,14 7.6,12.6 9.6,9 9.6,5 7.6,1.4 4,0 0,0',
  E: '9,0 0,0 0,14 9,14|0,7 7,7',
  F: '9,0 0,0 0,14|0,7 7,7',
  H: '0,0 0,14|10,0 10,14|0,7 10,7',
  J: '8,0 8,10 7,13 4,14 1,13 0,10',
  K: '0,0 0,14|9,0 0,8|3,6 10,14',
  L: '0,0 0,14 8,14',
  M: '0,14 0,0 5.5,9 11,0 11,14',
  N: '0,14 0,0 10,14 10,0',
  P: '0,14 0,0 5,0 8.4,1.2 9.4,4 8.4,6.8 5,8 0,8',
  R: '0,14 0,0 5,0 8.4,1.2 9.4,4 8.4,6.8 5,8 0,8|5,8 10,14',
  T: '0,0 10,0|5,0 5,14',
  U: '0,0 0,9 1.4,12.6 5,14 8.6,12.6 10,9 10,0',
  W: '0,0 3,14 6.5,4 10,14 13,0',
  X: '0,0 10,14|10,0 0,14',
  Y: '0,0 5,7 10,0|5,7 5,14',
  3: '0,1.6 3,0 6.6,.4 8.6,3 7.4,5.8 4,6.6 7.6,7.4 9.4,10 8,13 4.4,14 0,12.4',
  4: '7,14 7,0 0,10 10,10',
  7: '0,0 9,0 3.6,14',
  9: '8.8,5 7,7.6 3.6,8 .8,6.4 .4,3 2.6,.4 6,.2 8.4,2 8.8,5 8,10 5,14',
};
const ALPHABET = Object.keys(STROKES);
const INKS = ['#0a7540', '#1d4ed8', '#3f6212', '#92400e'];

export const captchaText = () =>
  Array.from({ length: 4 }, () => ALPHABET[randomInt(ALPHABET.length)]).join('');

/**
 * A picture of the text: every letter a little askew, a few hairlines behind them. The letters are drawn in
 * one line, in any order and never twice alike, so that reading the picture's source tells nothing.
 */
export function captchaImage(text: string) {
  const strokes = [...text].flatMap((letter, index) => draw(letter, 11 + index * 28));
  const order = strokes.map((path) => ({ path, place: Math.random() }));
  const path = order
    .toSorted((one, other) => one.place - other.place)
    .map((stroke) => stroke.path)
    .join('');
  const lines = Array.from(
    { length: 3 },
    () => `M0 ${randomInt(6, 38)}Q60 ${randomInt(44)} 124 ${randomInt(6, 38)}`,
  );
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="124" height="44" viewBox="0 0 124 44"><rect width="124" height="44" fill="#f4f7f6"/><g fill="none" stroke-linecap="round" stroke-linejoin="round"><path d="${lines.join('')}" stroke="#94a3b8"/><path d="${path}" stroke="${INKS[randomInt(INKS.length)]}" stroke-width="2.8"/></g></svg>`;
  return `data:image/svg+xml;base64,${Buffer.from(svg).toString('base64')}`;
}

/** The strokes of a letter as an unsteady hand draws them. */
function draw(letter: string, left: number) {
  const [turn, size, top] = [any(0.2), 1.6 + any(0.12), 11 + any(2.5)];
  const place = ([x, y]: number[]) => {
    const [across, down] = [(x - 5) * size + any(0.5), (y - 7) * size + any(0.5)];
    const right = left + 9 + across * Math.cos(turn) - down * Math.sin(turn);
    const below = top + 11 + across * Math.sin(turn) + down * Math.cos(turn);
    return `${right.toFixed(1)} ${below.toFixed(1)}`;
  };
  return STROKES[letter].split('|').map((stroke) => {
    const points = stroke.split(' ').map((point) => point.split(',').map(Number));
    if (randomInt(2)) points.reverse();
    const steps = points.flatMap(([x, y], index) => {
      const [fromX, fromY] = points[index - 1] ?? [x, y];
      const part = 0.3 + Math.random() * 0.4;
      const between = [fromX + (x - fromX) * part, fromY + (y - fromY) * part];
      return index && randomInt(2) ? [between, [x, y]] : [[x, y]];
    });
    return `M${steps.map(place).join('L')}`;
  });
}

/** A random number around zero. */
const any = (most: number) => (Math.random() * 2 - 1) * most;
