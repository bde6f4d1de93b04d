/*
 * Merges several answers into one stream. A model that answers at home gets its paragraphs joined
 * here; for others the answers go into a new prompt, which answerOf sends like an ordinary
 * question.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { textOf } from '../base/http.ts';
import type { Platform } from '../platform.ts';
import { languageOf } from './demo/topics.ts';
import { answersAtHome } from './catalogue.ts';
import { answerOf } from './models.ts';
import type { AnswerPiece } from './pieces.ts';
import type { Question } from './question.ts';

/** One answer out of the answers that several models gave to the same question. */
export async function* mergeQuestion(
  platform: Platform,
  question: Question,
  signal: AbortSignal,
): AsyncGenerator<AnswerPiece> {
  const { responses } = question.body;
  // Empty answers drop out here, so numbering and counts below cover only those with text.
  const answers = (Array.isArray(responses) ? responses : []).map(textOf).filter(Boolean);
  if (!answersAtHome(platform, question.person, question.model)) {
    const text = `Several models answered this question. Write the one best answer out of theirs, in the question's language, without mentioning them.

Question: ${question.text}

${answers.map((answer, index) => `Answer ${index + 1}:\n${answer}`).join('\n\n')}`;
    const messages = [{ role: 'user', content: text, images: [] }];
    // The empty body keeps the chat's own params and variables out of this request.
    yield* answerOf(platform, { ...question, text, messages, body: {} }, signal);
    return;
  }

  // A Set keeps the first of equal paragraphs, in order: "A\n\nB" and "B\n\nC" become A, B, C.
  // Only exact repeats are dropped.
  const paragraphs = [...new Set(answers.flatMap((answer) => answer.split(/\n{2,}/)))];
  const merged =
    (languageOf(question.text) === 'zh'
      ? `把 ${answers.length} 个回答合在一起，去掉重复的部分：\n\n`
      : `Here are ${answers.length} answers in one, without what they repeat:\n\n`) +
    paragraphs.join('\n\n');
  for (const piece of merged.match(/[\s\S]{1,12}/gu) ?? []) {
    await pause(platform.options.pace, undefined, { signal });
    yield piece;
  }
}
