import type { Context } from 'hono';
import { askBriefly } from '../answers/afterthoughts.ts';
import { answersAtHome } from '../answers/catalogue.ts';
import { readQuestion } from '../answers/question.ts';
import { isRecord, type Json, refuse, textOf, type Visit } from '../base/http.ts';
import type { Platform } from '../platform.ts';
import type { Mistake } from '../records.ts';
import { questionOf } from './mistakes.ts';

/** Questions like the one that went wrong, by the model that the person has chosen. */
export async function moreLike(
  platform: Platform,
  c: Context<Visit>,
  mistake: Mistake,
  model: string,
  count: number,
): Promise<Json[]> {
  const made =
    !model || answersAtHome(platform, c.var.person, model)
      ? prepared(platform, mistake, count)
      : await askFor(platform, c, mistake, model, count);
  if (made.length) return made;
  return refuse(
    c,
    422,
    '这个模型没有想出类似的题，请换一个模型再试。',
    'This model found no similar questions. Try again with another model.',
  );
}

/** The house's own models know variants of the mistakes that they have explained. */
const prepared = ({ variants }: Platform, { id }: Mistake, count: number) =>
  variants
    .all({ mistake_id: id })
    .slice(0, count)
    .map(({ data }) => data);

async function askFor(
  platform: Platform,
  c: Context<Visit>,
  { data }: Mistake,
  model: string,
  count: number,
) {
  const question = readQuestion(c.var.person, c.var.token, { model });
  const said = await askBriefly(
    platform,
    question,
    `A student got this question wrong. Write ${count} new ones that practise the same point, in its language,
not harder than it. Answer with nothing but one JSON object:
{"variants": [{"question": "Markdown, formulas between $", "analysis": "the answer, and why"}]}

${questionOf(data).slice(0, 4000)}

${textOf(data.analysis).slice(0, 2000)}`,
  );
  const list = Array.isArray(said.variants) ? said.variants.filter(isRecord) : [];
  return list
    .map(({ question: text, analysis }) => ({ question: textOf(text), analysis: textOf(analysis) }))
    .filter((variant) => variant.question)
    .slice(0, count);
}
