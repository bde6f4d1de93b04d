import type { Platform } from '../platform.ts';
import { demoAnswer } from './demoAnswer.ts';
import type { AnswerPiece } from './pieces.ts';
import type { Question } from './question.ts';

/** The answer of whichever model the question names. */
export function answerOf(
  platform: Platform,
  question: Question,
  signal: AbortSignal,
): AsyncIterable<AnswerPiece> {
  return demoAnswer(platform, question, signal);
}
