import type { Context } from 'hono';
import { answersAtHome, catalogueFor } from '../answers/catalogue.ts';
import { answerOf } from '../answers/models.ts';
import { jsonIn } from '../answers/afterthoughts.ts';
import { readQuestion } from '../answers/question.ts';
import { type Json, refuse, type Visit } from '../base/http.ts';
import type { Platform } from '../platform.ts';
import type { Person } from '../records.ts';

/** A long paper takes a model some minutes. */
const PATIENCE = 180_000;

/**
 * The model that does a piece of work: the one named, else the first one connected that the person may
 * use. Null for those of the house, which can chat but do no other work.
 */
export async function modelFor(platform: Platform, person: Person, named: string) {
  if (named) return answersAtHome(platform, person, named) ? null : named;
  const offered = await catalogueFor(platform, person);
  return offered.find(({ id }) => !answersAtHome(platform, person, id))?.id ?? null;
}

interface Asker {
  person: Person;
  token: string;
}

/** Has a model do a piece of work, and reads the JSON that it answers with. */
export async function askModel(
  platform: Platform,
  asker: Asker,
  model: string,
  text: string,
  images: string[] = [],
): Promise<Json> {
  const messages = [{ role: 'user', content: text, images }];
  const question = { ...readQuestion(asker, { model }), messages, text };
  const stop = AbortSignal.timeout(PATIENCE);
  let answer = '';
  for await (const piece of answerOf(platform, question, stop)) {
    if (typeof piece === 'string') answer += piece;
  }
  return jsonIn(answer);
}

/**
 * Has a model do what the person waits for, and ends the request where it doesn't. Whoever reloads the page
 * meanwhile finds the work done.
 */
export async function askForJson(
  platform: Platform,
  c: Context<Visit>,
  model: string,
  text: string,
  images: string[] = [],
): Promise<Json> {
  try {
    return await askModel(platform, c.var, model, text, images);
  } catch {
    return refuse(
      c,
      502,
      '模型没有完成这项任务，请重试或换一个模型。',
      'The model did not finish this. Try again or choose another one.',
    );
  }
}
