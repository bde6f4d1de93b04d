/*
 * Streams a fixed three-step reply that quotes the question, paced to look as if it were being
 * written.
 */
import { setTimeout as pause } from 'node:timers/promises';
import type { Platform } from '../platform.ts';
import type { AnswerPiece } from './pieces.ts';
import type { Question } from './question.ts';

export async function* demoAnswer(
  { options }: Platform,
  { text }: Question,
  signal: AbortSignal,
): AsyncGenerator<AnswerPiece> {
  // One Han character anywhere is enough for the Chinese reply.
  const chinese = /\p{Script=Han}/u.test(text);
  const answer = chinese
    ? `我们先看你的问题：**${text.slice(0, 80)}**\n\n1. 把已知条件写下来。\n2. 想一想它和哪条知识点有关。\n3. 试着走出第一步，再告诉我你卡在哪里。`
    : `Let's look at your question: **${text.slice(0, 80)}**\n\n1. Write down what is given.\n2. Ask which idea connects the pieces.\n3. Try the first step, then tell me where it gets hard.`;
  // The u flag counts code points, so a cut never splits an emoji.
  for (const piece of answer.match(/[\s\S]{1,4}/gu) ?? []) {
    // An abort rejects this wait, which ends the generator by throwing.
    await pause(options.pace, undefined, { signal });
    yield piece;
  }
}
