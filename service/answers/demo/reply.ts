/*
 * Builds the demo model's replies from fixed Markdown texts and lessons. replyTo tries its cases
 * in order and the first that fits wins: an exercise it can work out, a known topic, a greeting, a
 * mistake, a plan, and last a guide that takes everything else. The language is read from the
 * question once and handed on, so a reply keeps to one language. The helpers share no state and
 * return whole strings.
 */
import { markdownToPlainText } from '#content/plainText.ts';
import type { Question } from '../question.ts';
import { workOut } from './sums.ts';
import {
  type Language,
  languageOf,
  latestTopicIn,
  type Lesson,
  type Topic,
  topicIn,
} from './topics.ts';

/** What the demo model says to a question, in the question's language. */
export function replyTo({
  text,
  messages,
  person,
}: Pick<Question, 'text' | 'messages' | 'person'>): string {
  const language = languageOf(text);
  const zh = language === 'zh';
  // Comes before the topics: a question that names a topic but also holds an exercise that can be
  // worked out gets the solution, not the lesson.
  const worked = workOut(text, language);
  if (worked) return opening(text, language) + worked + closing(language);

  // Only what the person asked counts here; topics that merely came up in answers are not gone
  // back to.
  const asked = messages.filter(({ role }) => role === 'user').map(({ content }) => content);
  const topic = topicAbout(text, asked);
  if (topic) {
    // Up to four characters may stand between 出 and 题, so "出三道题" asks for exercises too.
    if (/练习|出.{0,4}题|考考我|practi[cs]e|quiz|questions/i.test(text))
      return practise(topic[language], language);
    // The whole topic goes in, not just the lesson in one language, because the formula is kept
    // once for both.
    return explain(topic, language);
  }
  // The word boundary keeps "history" from passing for "hi". Between two Chinese characters there
  // is no such boundary, hence the second alternative without it. A greeting that goes on to name
  // a known topic has been answered above.
  if (/^(你好|您好|嗨|早上好|晚上好|hi|hello|hey)\b|^(你好|您好|嗨)/i.test(text.trim())) {
    return zh
      ? `你好，${person.name}！今天想弄懂什么？\n\n可以把题目直接发给我，也可以说说卡在哪一步。比如：\n\n- 解方程 $3x + 5 = 20$\n- 光合作用到底在合成什么？\n- 出几道勾股定理的练习`
      : `Hello, ${person.name}! What would you like to work out today?\n\nSend me the exercise itself, or tell me where you got stuck. For example:\n\n- Solve $3x + 5 = 20$\n- What does photosynthesis make?\n- Give me practice on the Pythagorean theorem`;
  }
  if (/错题|做错|mistake/i.test(text)) return reviewMistake(language);
  // The boundary after "plan" keeps out "planet" and "explanation". A plan for going over mistakes
  // never gets here, as the line before takes it.
  if (/计划|安排|plan\b|schedule/i.test(text)) return plan(text, language);
  return guide(text, language);
}

/**
 * Loose on purpose of use: "more" also matches in "anymore". A false hit matters only when the
 * question names no topic of its own and an earlier one did.
 */
const refersBack = (text: string) =>
  /这个|这道|这些|它|上面|刚才|再|继续|this|that|these|\bit\b|more|again/i.test(text);

/** What a question is about: its own topic, or the one before where it goes back to that. */
export const topicAbout = (text: string, asked: string[]) =>
  topicIn(text) ?? (refersBack(text) ? latestTopicIn(asked) : undefined);

/**
 * The question is shortened first and its Markdown signs escaped after, so the cut cannot part a
 * backslash from its sign: "2 * 3" is quoted as "2 \* 3".
 */
const opening = (text: string, language: Language) =>
  language === 'zh' ? `我们来算“${quoted(text)}”。\n\n` : `Let's work out “${quoted(text)}”.\n\n`;

const closing = (language: Language) =>
  language === 'zh'
    ? '\n\n换一组数字自己试一遍，把过程发给我，我来帮你看。'
    : '\n\nChange the numbers, try it yourself, and send me your steps. I will look them over.';

/**
 * Parts are joined by blank lines, and a topic without a formula simply loses that part. The last
 * line shows the first exercise without its answer, so each lesson needs at least one.
 */
function explain(topic: Topic, language: Language) {
  const { title, idea, points, example, trap, practice } = topic[language];
  const zh = language === 'zh';
  return [
    `**${title}**${zh ? '：' : ': '}${idea}`,
    topic.formula && `$$${topic.formula}$$`,
    zh ? '### 抓住三点' : '### Three things to hold on to',
    points.map((point, index) => `${index + 1}. ${point}`).join('\n'),
    zh ? '### 举个例子' : '### An example',
    example,
    `> **${zh ? '容易错在这里' : 'An easy slip'}**${zh ? '：' : ': '}${trap}`,
    `**${zh ? '换你来' : 'Your turn'}**${zh ? '：' : ': '}${practice[0][0]}`,
  ]
    .filter(Boolean)
    .join('\n\n');
}

/**
 * The heading promises five exercises and two are made here, from the lesson's idea and example.
 * Each lesson therefore has to bring exactly three of its own, or the number in the heading must
 * change.
 */
function practise({ title, idea, example, practice }: Lesson, language: Language) {
  const zh = language === 'zh';
  const questions: [string, string][] = [
    ...practice,
    zh
      ? [`用一句自己的话说明什么是“${title}”。`, idea]
      : [`Say in one sentence of your own what this is about: ${title}.`, idea],
    zh ? ['从生活里举一个例子。', example] : ['Give an example from everyday life.', example],
  ];
  // The blank lines around each answer matter: without them Markdown would take the answer as part
  // of the HTML and show its signs and formulas raw.
  return [
    zh
      ? `五道“${title}”的练习，由易到难。先自己写，再展开答案对照。`
      : `Five exercises on “${title}”. Write your answer first, then open mine.`,
    ...questions.map(
      ([question, answer], index) =>
        `**${index + 1}.** ${question}\n\n<details>\n<summary>${zh ? '答案' : 'Answer'}</summary>\n\n${answer}\n\n</details>`,
    ),
  ].join('\n\n');
}

const reviewMistake = (language: Language) =>
  language === 'zh'
    ? `把题目和你当时的答案发给我（拍照也可以），我们分三步看：

1. **找到分岔口**：哪一步开始和正确解法不一样？
2. **说出原因**：是概念不清、审题漏了条件，还是算错了？
3. **安排复习**：今天重做一遍，三天后再做一次，一周后换一道同类题。

| 时间 | 做什么 | 用时 |
| --- | --- | --- |
| 今天 | 盖住答案重做 | 10 分钟 |
| 三天后 | 讲给别人听 | 5 分钟 |
| 一周后 | 做一道变式题 | 10 分钟 |`
    : `Send me the exercise and the answer you gave (a photo is fine). We will look at it in three steps:

1. **Find the fork.** At which line did your solution leave the right one?
2. **Name the reason.** Was it the idea, a condition you overlooked, or the arithmetic?
3. **Plan the review.** Redo it today, again in three days, and a similar one in a week.

| When | What | How long |
| --- | --- | --- |
| Today | Redo it with the answer covered | 10 min |
| In three days | Explain it to somebody | 5 min |
| In a week | Try a variation | 10 min |`;

/**
 * Only the quoted question varies. The days and the 40 minutes are fixed text, so they stay the
 * same whatever time the question mentions.
 */
function plan(text: string, language: Language) {
  const about = quoted(text);
  return language === 'zh'
    ? `按你说的“${about}”，先排一周，每天不超过 40 分钟：

| 日子 | 重点 | 做完的标志 |
| --- | --- | --- |
| 周一 | 列出薄弱点 | 写下三条最没把握的 |
| 周二、周三 | 各攻一个薄弱点 | 能不看书讲一遍 |
| 周四 | 混合练习 | 十道题，只看答案不看过程 |
| 周五 | 整理错题 | 每题写一句原因 |
| 周末 | 休息，再做一次小测 | 比周一多对三题 |

你每天大概几点有空？告诉我，我把它排得更细。`
    : `For “${about}”, here is a first week with no more than 40 minutes a day:

| Day | Focus | Done when |
| --- | --- | --- |
| Monday | List the weak spots | you have written down the three worst |
| Tuesday, Wednesday | One weak spot each | you can explain it without the book |
| Thursday | Mixed exercises | ten are done |
| Friday | Sort your mistakes | each has its reason in one sentence |
| Weekend | Rest, then a short test | three more are right than on Monday |

When are you free each day? Tell me and I will fill in the times.`;
}

/** For everything that it was never taught, the demo model says so and still helps to begin. */
function guide(text: string, language: Language) {
  // The topics and the menu path in the closing note are typed out in both languages, not read
  // from the lessons or the settings, so they have to be kept in step by hand.
  const about = quoted(text);
  return language === 'zh'
    ? `关于“${about}”，我们可以这样开始：

1. **说清楚要什么。** 是想弄懂概念、解一道题，还是写一段文字？
2. **摆出已经知道的。** 把条件、关键词或你的初稿列出来。
3. **先走一小步。** 写下你的第一个想法，哪怕不确定。

> 我是随 Tarnis 附带的演示模型，不联网，只熟悉几个课题（例如光合作用、勾股定理、浮力）和一次方程。管理员在“管理后台 → 系统设置 → 模型”里接入模型服务后，这里就能回答任何问题。`
    : `Here is a way into “${about}”:

1. **Say what you need.** An idea explained, an exercise solved, or a text written?
2. **Lay out what you know.** The givens, the key words, or your first draft.
3. **Take one small step.** Write down your first thought, even if you doubt it.

> I am the demo model that comes with Tarnis. I work without a network and know only a few topics (photosynthesis, the Pythagorean theorem and buoyancy among them) and linear equations. Once an administrator connects a model service under “Admin Panel → System Settings → Models”, any question can be answered here.`;
}

/** The question in short. */
export const subjectOf = (text: string) => markdownToPlainText(text, { maxLength: 40 });

/** The question in short, to stand in Markdown: its signs stay signs. */
const quoted = (text: string) => subjectOf(text).replace(/[\\*_`#<>|$[\]~]/g, '\\$&');
