/*
 * Gets new questions that practise the same point as a mistake. When the given name leads to a
 * model, that model is asked for JSON, and its reply is cut down to question and analysis texts.
 * Otherwise stored variants serve, or else questions made from the text of the analysis. An empty
 * list from either way ends in a refusal with status 422.
 */
import type { Context } from 'hono';
import { isRecord, type Json, refuse, textOf, type Visit } from '../base/http.ts';
import { PORTION } from '../base/portions.ts';
import type { Platform } from '../platform.ts';
import type { Mistake } from '../records.ts';
import { askForJson, modelFor } from './asking.ts';
import { questionOf } from './mistakes.ts';
import { questionsInText } from './questionsInText.ts';

/** Questions like the one that went wrong, by the model that the person has chosen. */
export async function moreLike(
  platform: Platform,
  c: Context<Visit>,
  mistake: Mistake,
  named: string,
  count: number,
): Promise<Json[]> {
  const model = await modelFor(platform, c.var.person, named);
  const made = model
    ? await written(platform, c, mistake, model, count)
    : known(platform, mistake, count);
  if (made.length) return made;
  return refuse(
    c,
    422,
    '这个模型没有想出类似的题，请换一个模型再试。',
    'This model found no similar questions. Try again with another model.',
  );
}

/** The house's own models know variants of some mistakes, and ask about what the analysis of others says. */
function known({ variants }: Platform, { id, data }: Mistake, count: number): Json[] {
  // Stored variants are not topped up: with one of them and a count of 3, one comes back.
  const prepared = variants.all({ mistake_id: id }).map((variant) => variant.data);
  if (prepared.length) return prepared.slice(0, count);
  const wishes = { count, kinds: ['blank' as const], difficulty: 'mixed' as const };
  return questionsInText(textOf(data.analysis), wishes).map(({ question, answer, analysis }) => ({
    question,
    analysis: [answer, analysis].filter(Boolean).join('\n\n'),
  }));
}

async function written(
  platform: Platform,
  c: Context<Visit>,
  { data }: Mistake,
  model: string,
  count: number,
) {
  // The cut falls on question and analysis together, so a long pair loses the end of the analysis
  // first.
  const said = await askForJson(
    platform,
    c,
    model,
    `A student got this question wrong. Write ${count} new ones that practise the same point, in its language,
not harder than it. Answer with nothing but one JSON object:
{"variants": [{"question": "Markdown, formulas between $", "analysis": "the answer, and why"}]}

${`${questionOf(data)}\n\n${textOf(data.analysis)}`.slice(0, PORTION)}`,
  );
  // A reply without an array becomes an empty list. Counting comes last, so entries without a
  // question take up no place.
  const list = Array.isArray(said.variants) ? said.variants.filter(isRecord) : [];
  return list
    .map(({ question, analysis }) => ({ question: textOf(question), analysis: textOf(analysis) }))
    .filter((variant) => variant.question)
    .slice(0, count);
}
