/*
 * Checks workOut in Chinese: the first table pairs questions with text the answer must contain,
 * the second lists questions that must give null, such as 5 / 0.
 */
import { expect, test } from 'vitest';
import { workOut } from './sums.ts';

test.each([
  ['解方程 3x + 5 = 20', '$x = 5$'],
  ['2(x - 3) = 10', '$x = 8$'],
  ['x + 1 = x + 2', '没有解'],
  ['12×(3+4)÷2 = ?', '= 42$$'],
  ['-3 - -4', '= 1$$'],
  ['2^3 + 1', '= 9$$'],
])('%s', (question, result) => {
  expect(workOut(question, 'zh')).toContain(result);
});

test.each([
  'x*x = 4',
  '解方程 $x^2-7x+12=0$',
  'x² − 4 = 0',
  '1 + (2',
  '5 / 0',
  '2026-12-24 是星期几？',
  '看第 3-4 页的内容，讲一讲作者的主要观点和例子',
  '光合作用',
])('leaves %s alone', (question) => expect(workOut(question, 'zh')).toBeNull());
