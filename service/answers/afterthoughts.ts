import { isRecord, type Json, textOf } from '../base/http.ts';
import type { Platform } from '../platform.ts';
import { answersAtHome } from './catalogue.ts';
import { subjectOf, topicAbout } from './demo/reply.ts';
import { languageOf, topics } from './demo/topics.ts';
import { answerOf } from './models.ts';
import type { Message, Question } from './question.ts';

export interface Afterthoughts {
  title: string;
  tags: string[];
  followUps: string[];
}

/** What was said last says how to go on. */
const LATEST = 9;

/** What an answer brings along: a title and tags for the chat, and questions to go on with. */
export async function afterthoughtsOf(
  platform: Platform,
  question: Question,
  answer: string,
): Promise<Afterthoughts> {
  const own = ownThoughts(question.messages);
  if (answersAtHome(platform, question.person, question.model)) return own;
  const tasks = platform.settings.read('tasks');
  const said = await askBriefly(
    platform,
    question,
    `${[
      tasks.TITLE_GENERATION_PROMPT_TEMPLATE,
      tasks.TAGS_GENERATION_PROMPT_TEMPLATE,
      tasks.FOLLOW_UP_GENERATION_PROMPT_TEMPLATE,
    ]
      .filter(Boolean)
      .join('\n')}
Read this conversation. Answer with nothing but one JSON object in the conversation's language:
{"title": "at most 8 words", "tags": ["one or two school subjects"], "follow_ups": ["three short questions the person may ask next"]}

${question.messages
  .slice(-LATEST)
  .map(({ role, content }) => `${role}: ${content.slice(0, 2000)}`)
  .join('\n')}
assistant: ${answer.slice(0, 4000)}`,
  );
  const textsIn = (list: unknown) => (Array.isArray(list) ? list.map(textOf).filter(Boolean) : []);
  return {
    title: textOf(said.title) || own.title,
    tags: textsIn(said.tags).length ? textsIn(said.tags) : own.tags,
    followUps: textsIn(said.follow_ups).slice(0, 5),
  };
}

/** Lets a model do a small job and reads the JSON it answers with. */
export async function askBriefly(platform: Platform, asked: Question, text: string): Promise<Json> {
  const tasks = platform.settings.read('tasks');
  const model = textOf(tasks.TASK_MODEL_EXTERNAL) || textOf(tasks.TASK_MODEL) || asked.model;
  const messages = [{ role: 'user', content: text, images: [] }];
  const question = { ...asked, model, messages, text, chatId: '', body: {} };
  try {
    let answer = '';
    for await (const piece of answerOf(platform, question, AbortSignal.timeout(30_000))) {
      if (typeof piece === 'string') answer += piece;
    }
    return jsonIn(answer);
  } catch {
    // The answer itself is there; its trimmings are not worth an error.
    return {};
  }
}

/** The JSON in an answer, whatever a model thought or said around it. */
export function jsonIn(answer: string): Json {
  const said = answer.replace(/<details[\s\S]*?<\/details>/g, '');
  const written = said.slice(said.indexOf('{'), said.lastIndexOf('}') + 1);
  const json: unknown = JSON.parse(withFormulas(written));
  return isRecord(json) ? json : {};
}

/** A backslash with what JSON reads together with it. What begins \frac, \neq or \times belongs to a formula. */
const ESCAPE =
  /\\(?:\\(?:[a-zA-Z]{2}|[()])|[\\"/]|u[\da-fA-F]{4}|[bfr](?![a-z])|n(?!(?:abla|eg|eq|ot|otin)(?![a-z]))|t(?!(?:ag|an|au|ext\w*|frac|heta|herefore|ilde|imes|o|riangle)(?![a-z])))?/g;
/** \ne and \nu count only beside others: alone they may be a new line that begins with e or u. */
const SHORT = /(?<!\\)\\(?=n[eu](?![a-z."]|\\n))/g;

/** Many models write "$\frac12$" as it is, where JSON wants each backslash twice. */
const withFormulas = (json: string) =>
  json.match(ESCAPE)?.includes('\\')
    ? json
        .replace(SHORT, String.raw`\\`)
        .replace(ESCAPE, (sign) => (/^\\+$/.test(sign) ? sign + sign : sign))
    : json;

/** What can be said without asking any model. */
export function ownThoughts(messages: Message[]): Afterthoughts {
  const asked = messages.filter(({ role }) => role === 'user').map(({ content }) => content);
  const [first = ''] = asked;
  const language = languageOf(first);
  const topic = topicAbout(asked.at(-1) ?? '', asked);
  const [title] = subjectOf(first.replace(/^(请|麻烦|帮我|能不能|please|can you)\s*/i, '')).split(
    /(?<=.{4})[。？！，；?!,;]/u,
  );
  return {
    title: title || (language === 'zh' ? '图片提问' : 'About a picture'),
    tags: topic ? [topic.subject[language]] : [],
    followUps: topic
      ? [
          topic[language].practice[1][0],
          language === 'zh'
            ? `出五道${topic.zh.title}的练习`
            : `Give me five practice questions on this: ${topic.en.title}`,
          language === 'zh'
            ? '用生活里的例子再讲一遍'
            : 'Explain it again with an example from everyday life',
        ]
      : language === 'zh'
        ? ['第一步应该怎么想？', '举一个简单的例子', '这里最容易错在哪？']
        : [
            'What would be the first step?',
            'Show me a simple example',
            'Where do people usually slip?',
          ],
  };
}

/** The rest of a question that somebody has begun to type. */
export function continuationOf(typed: string) {
  const begun = typed.trimStart().toLowerCase();
  if (begun.length < 2) return '';
  const known = topics.flatMap(({ zh, en }) => [
    `什么是${zh.title}？`,
    `${zh.title}怎么理解？`,
    `出几道${zh.title}的练习`,
    `What is ${en.title.replace(/^The /, 'the ')}?`,
    `Explain ${en.title.replace(/^The /, 'the ')} with an example`,
    ...[...zh.practice, ...en.practice].map(([question]) => question),
  ]);
  const match = known.find((question) => question.toLowerCase().startsWith(begun));
  return match ? match.slice(begun.length) : '';
}
