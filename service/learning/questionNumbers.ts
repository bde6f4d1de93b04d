const TIGHT = /(?:(^[ \t]*)|(?<=[^-−+×÷*/=√(\s])[ \t]+)(\d{1,3})\.(?=\d)/gm;

/**
 * "1.12+7=19" may be the first question or a sum with a decimal. Where such beginnings count on from 1, tells how
 * many there are, and gives the text with a blank behind each number and a line for each question.
 */
export function withNumbersApart(text: string): { count: number; text: string } {
  const numbers = [...text.matchAll(TIGHT)].map(([, , number]) => Number(number));
  const isCounted = numbers.every((number, at) => number === 1 || number === numbers[at - 1] + 1);
  if (!isCounted) return { count: 0, text };
  const apart = (_: string, begin: string | undefined, number: string) =>
    `${begin ?? '\n'}${number}. `;
  return { count: new Set(numbers).size, text: text.replace(TIGHT, apart) };
}
