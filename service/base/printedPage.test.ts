/*
 * Checks the order in which `textOfPage` reads the lines of a page, and the angle that `turnOf`
 * finds from their boxes and confidence. `page` lays rows out as columns 400 apart, each later row
 * one further left from the second column on.
 */
import { expect, test } from 'vitest';
import { textOfPage, turnOf } from './printedPage.ts';

/** Rows of a page, with what stands side by side between bars. A star reaches over the whole width. */
const page = (...rows: string[]) =>
  rows.flatMap((row) =>
    row.split('|').map((text, column) => ({
      text: text.replace('*', ''),
      confidence: 1,
      // Photos are never quite straight.
      box: {
        x: column * 400 - (column && rows.indexOf(row)),
        width: text[0] === '*' ? 700 : 300,
        height: 20,
      },
    })),
  );

// The numbering decides: 1 above 2 is read down the column, 1 beside 2 along the row. A decimal
// such as 2.5 must not pass for question 2.
test.each([
  [
    'columns',
    ['*测验', '1.甲|3.丙', '答案：1|答案：3', '2.乙|4.丁'],
    '测验 1.甲 答案：1 2.乙 3.丙 答案：3 4.丁',
  ],
  [
    'a question that goes on in the next column',
    ['1.甲|答案：2', '2.乙|3.丙'],
    '1.甲 2.乙 答案：2 3.丙',
  ],
  ['three columns', ['1.甲|3.丙|5.戊', '2.乙|4.丁|6.己'], '1.甲 2.乙 3.丙 4.丁 5.戊 6.己'],
  [
    'questions in rows',
    ['1.甲|2.乙', '答案：1|答案：2', '3.丙|4.丁', '答案：3|答案：4'],
    '1.甲 答案：1 2.乙 答案：2 3.丙 答案：3 4.丁 答案：4',
  ],
  [
    'options side by side',
    ['1.甲', 'A.一|B.二', 'C.三|D.四', '2.乙'],
    '1.甲 A.一 B.二 C.三 D.四 2.乙',
  ],
  [
    'sums with decimals and the lengths in a drawing',
    ['2.5×4=|1.2×5=', '4.8÷8=|3.6÷6=', '1.甲', '2.乙|3.5 m', '答案：1'],
    '2.5×4= 1.2×5= 4.8÷8= 3.6÷6= 1.甲 2.乙 3.5 m 答案：1',
  ],
])('%s are read in their order', (_, rows, text) => {
  expect(textOfPage(page(...rows)).replaceAll('\n', ' ')).toBe(text);
});

// The shape tells lying from standing lines, the confidence which way up: 0.05 means upside down,
// while 0.45 is still upright.
test.each([
  ['a straight page', 0, 0.98, 300, 20],
  ['hard handwriting', 0, 0.45, 300, 20],
  ['a page on its head', 180, 0.05, 300, 20],
  ['a page on its right side', 270, 0.98, 20, 300],
  ['a page on its left side', 90, 0.05, 20, 300],
])('%s is turned by %i degrees', (_, turn, confidence, width, height) => {
  // Square boxes show no direction, so the one long line must outweigh both.
  const short = { text: '5', confidence, box: { x: 0, width: 20, height: 20 } };
  expect(turnOf([short, short, { ...short, box: { x: 0, width, height } }])).toBe(turn);
});

// One character is naturally higher than wide; five in a box of 11 by 20 must stand on their side.
test.each([
  ['A', 0],
  ['3+5=8', 270],
])('a page with nothing but %s, higher than wide, is turned by %i degrees', (text, turn) => {
  expect(turnOf([{ text, confidence: 1, box: { x: 0, width: 11, height: 20 } }])).toBe(turn);
});
