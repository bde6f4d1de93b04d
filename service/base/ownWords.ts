import type { Context } from 'hono';
import { speaksChinese } from './http.ts';

/** What a fresh service says by itself, in Chinese and in English. */
export const OWN_WORDS = {
  max: [
    '陪你把题想明白：先问思路，再给步骤。',
    'Thinks with you: your idea first, then the steps.',
  ],
  standard: [
    '回答更短更快，适合查概念和核对答案。',
    'Shorter and faster, for looking up and checking.',
  ],
  welcome: [
    '把做错的题收进**错题本**，到了该复习的时候，它们会出现在“今日复习”里。',
    "Keep your mistakes in the **wrongbook**. When they are due, they appear under Today's Review.",
  ],
};

/** The answer with the service's own words in the reader's language. What people wrote stays. */
export function inReadersLanguage<T>(c: Context, answer: T): T {
  const language = speaksChinese(c) ? 0 : 1;
  const translate = (_: string, value: unknown) =>
    Object.values(OWN_WORDS).find((words) => words.includes(value as string))?.[language] ?? value;
  return JSON.parse(JSON.stringify(answer, translate));
}
