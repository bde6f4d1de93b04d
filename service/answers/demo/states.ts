/*
 * Turns key words in a question into scripted extras around a demo answer. A scene pairs a pattern
 * with a generator, which yields either Markdown text or typed event pieces and gets all it needs
 * as arguments, so plays share nothing but constants. The texts played before the answer end with
 * an empty line and those played after it begin with one, which keeps their Markdown apart from
 * the answer's own. Searches, tool calls and code runs are fixed data with pauses between them;
 * only the scene that asks for a grade waits for a reply from outside.
 */
import { randomUUID } from 'node:crypto';
import { setTimeout as pause } from 'node:timers/promises';
import type { Platform } from '../../platform.ts';
import type { AnswerPiece } from '../pieces.ts';
import type { Question } from '../question.ts';
import type { Language } from './topics.ts';

/** Words in a question that change how its answer arrives. */
export const manners = {
  slow: /慢慢说|answer slowly/i,
  silent: /保持沉默|stay silent/i,
  breaksOff: /中途断开|break off/i,
  fails: /故意失败|fail on purpose/i,
  long: /写得很长|very long/i,
};

interface Scene {
  /**
   * Keep these patterns without the g flag: with it, test would remember its position in lastIndex
   * and could miss a match in the next question.
   */
  words: RegExp;
  /**
   * Calling play only creates the iterator; the body runs as pieces are read, so a reader that
   * stops early skips the remaining steps. Plain and async generators are both allowed, and a for
   * await loop reads either kind.
   */
  play(
    language: Language,
    question: Question,
    platform: Platform,
    stop: AbortSignal,
  ): Iterable<AnswerPiece> | AsyncIterable<AnswerPiece>;
}

const say = (language: Language, chinese: string, english: string) =>
  language === 'zh' ? chinese : english;

/** Words that add something before the answer: what a model thinks, looks up, or asks. */
export const before: Scene[] = [
  {
    words: /想清楚|深入思考|think it through|think hard/i,
    *play(language) {
      const thought = say(
        language,
        '先看题目要求什么，再看给了哪些条件。\n\n直接给答案帮助不大，更好的是指出第一步，再留一个小问题。\n\n检查一遍：单位一致，结论也合理。',
        'First, what is asked, and what is given?\n\nHanding over the result would help little. Better to show the first step and leave a small question.\n\nOne check: the units agree and the result makes sense.',
      );
      // The three seconds are fixed text, and nothing is measured. The empty line after the
      // closing tag ends the HTML block, so that Markdown in the answer behind it is parsed again.
      yield `<details type="reasoning" done="true" duration="3">\n<summary>Thought for 3 seconds</summary>\n${thought}\n</details>\n\n`;
    },
  },
  {
    words: /搜索|查一下|资料来源|search|look it up|sources/i,
    async *play(language, { text }, { options }) {
      const query = text.slice(0, 60);
      // The pause grows with the configured pace: at a pace of 20, each step waits 240
      // milliseconds.
      const step = () => pause(options.pace * 12);
      yield status({ action: 'web_search_queries_generated', queries: [query], done: false });
      await step();
      yield status({ action: 'web_search', description: 'Searching the web', query, done: false });
      await step();
      const items = [
        {
          title: say(language, '国家中小学智慧教育平台', 'Smart Education of China'),
          link: 'https://www.smartedu.cn/',
        },
        { title: 'OpenStax', link: 'https://openstax.org/subjects' },
      ];
      // The braces around count go out literally, because this is an ordinary quoted string; the
      // items travel beside it in the same piece.
      yield status({
        action: 'web_search',
        description: 'Searched {{count}} sites',
        query,
        items,
        done: true,
      });
      yield status({ action: 'sources_retrieved', count: items.length, done: true });
      // For each source, document, metadata and distances hold one entry apiece and must stay
      // equally long. The distance falls by 0.21 per item, so the two items get 0.86 and about
      // 0.65; a sixth would drop below zero.
      yield {
        type: 'chat:completion',
        data: {
          sources: items.map(({ title, link }, index) => ({
            source: { id: link, name: title, url: link },
            document: [
              say(
                language,
                '课程和练习按年级、学科整理，可以免费使用。',
                'Courses and exercises, sorted by subject and free to use.',
              ),
            ],
            metadata: [{ source: link, name: title }],
            distances: [0.86 - index * 0.21],
          })),
        },
      };
      // The numbers in brackets follow the order of items, so a change to that list has to be
      // matched in both texts.
      yield say(
        language,
        '按查到的资料 [1][2]，可以这样理解。\n\n',
        'Going by what I found [1][2], here is how to see it.\n\n',
      );
    },
  },
  {
    words: /调用工具|use a tool/i,
    *play(language) {
      const result = JSON.stringify({ city: say(language, '杭州', 'Hangzhou'), temperature: 23 });
      // The JSON sits inside a double-quoted attribute, so its quotes must be escaped. Ampersands
      // go first; in the other order, the ampersand of each new quote entity would be escaped a
      // second time.
      const escaped = result.replaceAll('&', '&amp;').replaceAll('"', '&quot;');
      yield `<details type="tool_calls" done="true" id="${randomUUID()}" name="get_weather" arguments="{}" result="${escaped}">\n<summary>${say(language, '用过一个工具', 'Tool Executed')}</summary>\n</details>\n\n`;
    },
  },
  {
    words: /运行代码|run (the |some )?code/i,
    async *play(_language, _question, { options }) {
      // Sent twice under one id, first without a result and then with it, so both pieces describe
      // the same run. The spread builds a new object and leaves the piece already handed out
      // unchanged. The output must fit the code: 88 + 92 + 79 + 95 is 354, and a quarter of that
      // is 88.5.
      const run = {
        type: 'code_execution',
        id: randomUUID(),
        name: 'average.py',
        language: 'python',
        code: 'marks = [88, 92, 79, 95]\nprint(sum(marks) / len(marks))',
      };
      yield { type: 'source', data: run };
      await pause(options.pace * 30);
      yield { type: 'source', data: { ...run, result: { output: '88.5', error: '', files: [] } } };
    },
  },
  {
    words: /先问我|ask me first/i,
    async *play(language, { person, chatId, messageId, socketId }, { realtime }, stop) {
      const question = {
        chat_id: chatId,
        message_id: messageId,
        data: {
          type: 'input',
          data: {
            title: say(language, '先确认一下', 'One thing first'),
            message: say(language, '你现在读几年级？', 'Which grade are you in?'),
            placeholder: say(language, '例如：初二', 'For example: grade 8'),
          },
        },
      };
      // The generator stands still here until the reply comes, and stop is passed along with the
      // request. If ask rejects, the error reaches whoever reads the scene, since nothing catches
      // it here.
      const agreed = await realtime.ask(person.id, socketId, 'tarnis:conversation', question, stop);
      // A reply that is not a string counts as no grade and leads to the general wording below.
      const grade = typeof agreed === 'string' ? agreed : '';
      yield grade
        ? say(
            language,
            `好的，${person.name}，按${grade}的程度来讲。\n\n`,
            `Right, ${person.name}, at the level of ${grade}.\n\n`,
          )
        : say(
            language,
            '没关系，我按一般的程度来讲。\n\n',
            'No problem, I will keep it general.\n\n',
          );
    },
  },
  {
    words: /通知我|notify me/i,
    *play(language) {
      const content = say(language, '答案正在准备。', 'The answer is on its way.');
      yield { type: 'notification', data: { type: 'info', content } };
    },
  },
];

/** Words that add something after the answer. */
export const after: Scene[] = [
  {
    words: /公式|formulas?\b/i,
    *play(language) {
      // Backslashes are doubled because the template literal would otherwise take them as escapes.
      // Four of them leave two, which is TeX's row break inside the matrices.
      yield `\n\n${say(language, '几个常用公式', 'Some formulas worth knowing')}\n\n$$\\int_a^b f(x)\\,\\mathrm{d}x = F(b) - F(a)$$\n\n$$\\sum_{k=1}^{n} k = \\frac{n(n+1)}{2}, \\qquad \\lim_{x \\to 0} \\frac{\\sin x}{x} = 1$$\n\n$$\\begin{pmatrix} 1 & 2 \\\\ 3 & 4 \\end{pmatrix} \\begin{pmatrix} x \\\\ y \\end{pmatrix} = \\begin{pmatrix} 5 \\\\ 6 \\end{pmatrix}$$`;
    },
  },
  {
    words: /表格|\btable\b/i,
    *play(language) {
      yield say(
        language,
        '\n\n| 方法 | 适合 | 用时 | 记得住吗 |\n| --- | --- | ---: | :---: |\n| 重读课文 | 第一次接触 | 20 分钟 | 一般 |\n| 自己出题 | 复习 | 15 分钟 | 很好 |\n| 讲给别人听 | 检查是否真懂 | 10 分钟 | 最好 |',
        '\n\n| Method | Good for | Time | Does it stick? |\n| --- | --- | ---: | :---: |\n| Reading again | a first look | 20 min | a little |\n| Writing your own questions | review | 15 min | well |\n| Explaining it to somebody | checking that you understood | 10 min | best |',
      );
    },
  },
  {
    words: /代码|程序|python|\bcode\b/i,
    // This pattern overlaps with one in the other list: a question with "run the code" matches
    // here and in the code execution scene.
    *play(language) {
      yield `\n\n\`\`\`python\ndef average(marks):\n    """${say(language, '平均分，保留一位小数', 'The mean, to one decimal place')}"""\n    return round(sum(marks) / len(marks), 1)\n\n\nprint(average([88, 92, 79, 95]))  # 88.5\n\`\`\``;
    },
  },
  {
    words: /流程图|思维导图|diagram|flow ?chart/i,
    *play(language) {
      yield say(
        language,
        '\n\n```mermaid\nflowchart LR\n  A[读题] --> B{条件齐全吗}\n  B -- 是 --> C[列式]\n  B -- 否 --> D[再读一遍]\n  D --> B\n  C --> E[检查]\n```',
        '\n\n```mermaid\nflowchart LR\n  A[Read] --> B{All givens there?}\n  B -- yes --> C[Set it up]\n  B -- no --> D[Read again]\n  D --> B\n  C --> E[Check]\n```',
      );
    },
  },
  {
    words: /统计图|柱状图|\bcharts?\b/i,
    *play(language) {
      // Weeks are counted from the position in the list, starting at one: 72 belongs to week 1 and
      // 91 to week 5.
      const chart = {
        $schema: 'https://vega.github.io/schema/vega-lite/v6.json',
        width: 320,
        data: { values: [72, 78, 75, 84, 91].map((mark, week) => ({ week: week + 1, mark })) },
        mark: { type: 'bar', cornerRadiusEnd: 4, color: '#0f766e' },
        encoding: {
          x: { field: 'week', type: 'ordinal', title: say(language, '第几周', 'Week') },
          y: { field: 'mark', type: 'quantitative', title: say(language, '分数', 'Mark') },
        },
      };
      yield `\n\n\`\`\`vega-lite\n${JSON.stringify(chart, null, 2)}\n\`\`\``;
    },
  },
  {
    words: /图片|画一|配图|\bimage\b|\bpicture\b|\bdraw\b/i,
    *play() {
      yield {
        type: 'files',
        data: { files: [{ type: 'image', name: 'triangle.svg', url: triangle }] },
      };
    },
  },
  {
    words: /嵌入|小工具|\bembed\b|\bwidget\b/i,
    *play(language) {
      yield { type: 'embeds', data: { embeds: [slider(language)] } };
    },
  },
];

/**
 * This helper and the two constants below are declared after the scenes that use them. That works
 * because the generator bodies run later; playing a scene while the module is still loading would
 * throw a ReferenceError.
 */
const status = (data: object): AnswerPiece => ({ type: 'status', data });

/**
 * Encoded once at load and used for both languages, as the labels are only letters. Base64 keeps
 * the # of the colours from starting a URL fragment. The right angle lies at 390,250, between
 * sides of 300 and 180 units.
 */
const triangle = `data:image/svg+xml;base64,${Buffer.from(
  '<svg xmlns="http://www.w3.org/2000/svg" width="480" height="320" viewBox="0 0 480 320"><rect width="480" height="320" fill="#f4f7f6"/><path d="M90 250h300V70Z" fill="#cfe6df" stroke="#0f766e" stroke-width="4" stroke-linejoin="round"/><path d="M366 250v-24h24" fill="none" stroke="#0f766e" stroke-width="3"/><g font-family="Georgia, serif" font-size="30" font-style="italic" fill="#134e4a" text-anchor="middle"><text x="240" y="290">a</text><text x="418" y="168">b</text><text x="222" y="142">c</text></g></svg>',
).toString('base64')}`;

/**
 * A complete page in one string. The starting area of 36 is written by hand and must remain the
 * square of the slider's starting value 6. The observer reports once when it starts and again
 * after each change in size, so the parent also learns the first height.
 */
const slider = (language: Language) => `<!doctype html><meta charset="utf-8"><style>
body{font:16px system-ui,sans-serif;margin:0;padding:16px;color:#134e4a;background:#f4f7f6}
input{width:100%;accent-color:#0f766e}output{font-size:24px;font-weight:600}</style>
<label>${say(language, '边长', 'Side')} <input type="range" min="1" max="20" value="6"></label>
<p>${say(language, '正方形面积', 'Area of the square')} <output>36</output></p>
<script>
const input=document.querySelector('input');
input.oninput=()=>{document.querySelector('output').value=input.value**2};
const tell=()=>parent.postMessage({type:'iframe:height',height:document.documentElement.offsetHeight},'*');
new ResizeObserver(tell).observe(document.documentElement);
</script>`;
