import type { Context } from 'hono';
import { languageOf } from '../answers/demo/topics.ts';
import { isRecord, type Json, refuse, textOf, type Visit } from '../base/http.ts';
import { breathe } from '../base/parts.ts';
import { excerptsFrom, portionsOf } from '../base/portions.ts';
import type { Platform } from '../platform.ts';
import type { KnowledgeBase } from '../records.ts';
import { askForJson, modelFor } from './asking.ts';
import { truthOf } from './marking.ts';
import { questionsInText, shuffled, TRUTHS } from './questionsInText.ts';

export type Kind = 'choice' | 'true_false' | 'blank' | 'short';
export type Difficulty = 'mixed' | 'easy' | 'medium' | 'hard';

export interface Wishes {
  count: number;
  /** In the order in which the questions will stand. */
  kinds: Kind[];
  difficulty: Difficulty;
}

export interface MadeQuestion {
  type: Kind;
  /** Markdown, as are the answer, its analysis and the options. */
  question: string;
  options: string[];
  /** For a question with options, the text of the right one. */
  answer: string;
  analysis: string;
  knowledge_points: string[];
}

const MOST = 100;
/** What the house's rules look through before others have their turn. */
const LENGTH_AT_ONCE = 60_000;

const KINDS: Record<Kind, string> = {
  choice: '"choice": four "options", exactly one of them right, and "answer" repeats its text',
  true_false: '"true_false": a statement; "answer" is "true" or "false"',
  blank: '"blank": one gap written as ____; "answer" is the few words that belong there',
  short: '"short": answered in a word, a number or some sentences',
};

/** What a request wishes for, whatever it may hold. */
export function wishesOf(body: Json): Wishes {
  const named = Array.isArray(body.question_types) ? body.question_types : [];
  const kinds = (Object.keys(KINDS) as Kind[]).filter((kind) => named.includes(kind));
  const { difficulty } = body;
  return {
    count: Math.min(MOST, Math.max(1, Math.round(Number(body.question_count)) || 5)),
    kinds: kinds.length ? kinds : ['choice', 'short'],
    difficulty:
      difficulty === 'easy' || difficulty === 'medium' || difficulty === 'hard'
        ? difficulty
        : 'mixed',
  };
}

/**
 * Questions that a text answers: by the model that is named, else by the first one connected; by rules
 * where there is only the house's own. At least one; a text that gives none ends the request.
 */
export async function makeQuestions(
  platform: Platform,
  c: Context<Visit>,
  text: string,
  wishes: Wishes,
  model = '',
): Promise<MadeQuestion[]> {
  const material = text.trim();
  const asked = await modelFor(platform, c.var.person, model);
  const made = !material
    ? []
    : asked
      ? await written(platform, c, asked, excerptsFrom(material), wishes)
      : await foundByRules(material, wishes);
  if (made.length) return made;
  if (material && !asked) {
    refuse(
      c,
      422,
      '这份材料里没有找到能出题的内容。还没有连接模型时，题目来自带答案的练习、表格、小标题下的段落、加粗的词和“……是……”这样的句子。管理员连接模型后，什么文字都能出题。',
      'Nothing in this material makes a question. Without a connected model, questions come from exercises with answers, tables, paragraphs under a heading, bold words and sentences that say what something is. Once an administrator connects a model, any text will do.',
    );
  }
  return refuse(
    c,
    422,
    '这份材料的内容太少，出不了题。请换一份，或补充内容后再试。',
    'There is too little in this material to make questions from. Choose another or add to it.',
  );
}

/** Of a long text another part comes first each time; the others follow until there are enough. */
async function foundByRules(material: string, wishes: Wishes) {
  const made: MadeQuestion[] = [];
  for (const portion of shuffled(portionsOf(material, LENGTH_AT_ONCE, Infinity).portions)) {
    made.push(...questionsInText(portion, { ...wishes, count: wishes.count - made.length }));
    if (made.length === wishes.count) break;
    await breathe();
  }
  const rank = ({ type }: MadeQuestion) => wishes.kinds.indexOf(type);
  return made.toSorted((one, other) => rank(one) - rank(other));
}

export const materialOf = ({ resources }: Platform, { file_ids }: KnowledgeBase) =>
  file_ids
    .map((id) => resources.get(id)?.data.content?.trim() ?? '')
    .filter(Boolean)
    .join('\n\n');

async function written(
  platform: Platform,
  c: Context<Visit>,
  model: string,
  material: string,
  { count, kinds, difficulty }: Wishes,
) {
  const said = await askForJson(
    platform,
    c,
    model,
    `Write ${count} questions for a school class about the material below, in its language.
Ask only what the material answers. Difficulty: ${difficulty}. Use these types, in turn:
${kinds.map((kind) => `- ${KINDS[kind]}`).join('\n')}
Answer with nothing but one JSON object. All texts are Markdown, with formulas between $:
{"questions": [{"type": "…", "question": "…", "options": [], "answer": "…", "analysis": "why", "knowledge_points": ["…"]}]}

${material}`,
  );
  const list = Array.isArray(said.questions) ? said.questions.filter(isRecord) : [];
  return list
    .map((question) => checkedQuestion(question, kinds))
    .filter((question) => question !== null)
    .slice(0, count);
}

/** What a model wrote, if somebody can answer it and be told whether that was right. */
function checkedQuestion(said: Json, kinds: Kind[]): MadeQuestion | null {
  const question = textOf(said.question).trim();
  const type = kinds.find((kind) => kind === said.type);
  const given = said.answer;
  let answer =
    typeof given === 'string' ? given.trim() : typeof given === 'object' ? '' : `${given}`;
  if (!question || !type || !answer) return null;
  let options: string[] = [];
  if (type === 'true_false') {
    const truth = truthOf(answer);
    if (truth === undefined) return null;
    options = TRUTHS[languageOf(question)];
    answer = options[truth ? 0 : 1];
  }
  if (type === 'choice') {
    const unlabelled = (text: string) => text.replace(/^\s*[A-H]\s*[.、:：)）]\s*/, '').trim();
    options = textsIn(said.options).map(unlabelled);
    const letter = /^[A-H](?=[.、:：)）\s]|$)/.exec(answer)?.[0];
    const right = options.find((option) => option === answer || option === unlabelled(answer));
    answer = right ?? (letter ? (options['ABCDEFGH'.indexOf(letter)] ?? '') : '');
    if (!answer || new Set(options).size < Math.max(2, options.length)) return null;
  }
  const analysis = textOf(said.analysis).trim();
  return {
    type,
    question,
    options,
    answer,
    analysis,
    knowledge_points: textsIn(said.knowledge_points),
  };
}

const textsIn = (list: unknown) => (Array.isArray(list) ? list.map(textOf).filter(Boolean) : []);
