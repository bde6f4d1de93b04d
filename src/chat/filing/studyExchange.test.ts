/*
 * Tries the rule on both sides of its limits: words, length and files.
 */
import { expect, test } from 'vitest';
import { isStudyExchange } from '#chat/filing/studyExchange.ts';

/**
 * The filler adds length but none of the words looked for.
 */
const long = (text: string, length = 60) => text.padEnd(length, '。');
const photo = [{ type: 'image', url: 'a.png' }];

// In the last case only the text behind the reasoning counts, and that is far shorter than 40
// characters.
test.each([
  [true, '天为什么是蓝的', long('因为蓝光更容易散射'), undefined],
  [false, '你好', long('因为今天天气好'), undefined],
  [false, '天为什么是蓝的', long('天空很好看'), undefined],
  [true, '', long('The answer', 40), photo],
  [false, '', long('The answer', 39), photo],
  [
    false,
    '这题怎么做',
    `<details type="reasoning">${long('因为')}</details>好的，因为如此`,
    undefined,
  ],
])('%s: %s / %s', (expected, question, answer, files) => {
  expect(isStudyExchange({ content: question, files } as never, { content: answer })).toBe(
    expected,
  );
});
