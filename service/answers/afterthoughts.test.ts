/*
 * Checks that jsonIn keeps the backslashes of formulas, written once or twice, while real escapes
 * for new lines, quotes and characters are still read.
 */
import { expect, test } from 'vitest';
import { jsonIn } from './afterthoughts.ts';

/**
 * Keeps backslashes as typed: here \n is two characters, in a plain string a new line.
 */
const { raw } = String;

test.each([
  [raw`$\frac{3}{4}\times2\neq1$`, raw`$\frac{3}{4}\times2\neq1$`],
  [raw`$\\frac{3}{4}\\times2\\neq1$`, raw`$\frac{3}{4}\times2\neq1$`],
  [raw`\(\begin{cases}x=1\\y=2\end{cases}\)`, raw`\(\begin{cases}x=1\\y=2\end{cases}\)`],
  [raw`$\text{\"\u4e00\"}$\n$$\nx=\pi\n$$`, `${raw`$\text{"一"}$`}\n$$\n${raw`x=\pi`}\n$$`],
  [raw`$\\frac1u=\\frac1f$\nu = 30 cm`, `${raw`$\frac1u=\frac1f$`}\nu = 30 cm`],
  [raw`\_\_ 是 $\\frac12$，$h\nu$`, raw`\_\_ 是 $\frac12$，$h\nu$`],
  [raw`$5.\n\tThen $6, \"one\"\nnine\u4e00`, '$5.\n\tThen $6, "one"\nnine一'],
])('a model that writes %s means %s', (written, text) =>
  expect(jsonIn(`{"question": "${written}"}`)).toEqual({ question: text }),
);
