import { randomInt } from 'node:crypto';

/** Letters and digits that nobody takes for one another. */
const ALPHABET = 'ACDEFHJKLMNPRTUVWXY3479';
const INKS = ['#0a7540', '#1d4ed8', '#3f6212', '#92400e'];

export const captchaText = () =>
  Array.from({ length: 4 }, () => ALPHABET[randomInt(ALPHABET.length)]).join('');

/** A picture of the text: every letter a little askew, a few hairlines behind them. */
export function captchaImage(text: string) {
  const letters = [...text].map((letter, index) => {
    const x = 22 + index * 27 + randomInt(-2, 3);
    const y = 31 + randomInt(-3, 4);
    return `<text x="${x}" y="${y}" fill="${INKS[randomInt(INKS.length)]}" transform="rotate(${randomInt(-14, 15)} ${x} ${y - 8})">${letter}</text>`;
  });
  const lines = Array.from(
    { length: 3 },
    () =>
      `<path d="M0 ${randomInt(6, 38)} Q 60 ${randomInt(0, 44)} 124 ${randomInt(6, 38)}" stroke="#94a3b8" stroke-width="1" fill="none"/>`,
  );
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="124" height="44" viewBox="0 0 124 44"><rect width="124" height="44" fill="#f4f7f6"/>${lines.join('')}<g font-family="Verdana, DejaVu Sans, sans-serif" font-size="25" font-weight="700" text-anchor="middle">${letters.join('')}</g></svg>`;
  return `data:image/svg+xml;base64,${Buffer.from(svg).toString('base64')}`;
}
