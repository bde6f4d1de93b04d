import type { ChatMessage, SourceEntry, StatusEntry } from '#chat/types.ts';
import { answer } from '#gallery/contentSamples.ts';

const query = '二次函数在闭区间上的最小值';
const items = [
  { title: '国家中小学智慧教育平台', link: 'https://www.smartedu.cn/' },
  { title: 'OpenStax: Quadratic functions', link: 'https://openstax.org/subjects' },
  { title: '一条带着密码的地址', link: 'https://name:word@example.com/' },
];

const searching: StatusEntry[] = [
  { action: 'web_search_queries_generated', queries: [query, 'minimum on an interval'] },
  { action: 'web_search', description: 'Searching the web', query, done: false },
];
const searched: StatusEntry[] = [
  searching[0],
  { action: 'knowledge_search', query },
  { action: 'web_search', description: 'Searched {{count}} sites', query, items, done: true },
  { action: 'sources_retrieved', count: 3, done: true },
];

const passage = '二次函数 $f(x) = a(x - h)^2 + k$ 的对称轴是 $x = h$。';
const sources: SourceEntry[] = [
  {
    source: { id: 'book', name: '必修第一册%20第三章 函数的概念与性质.pdf' },
    document: [passage, '闭区间上的最小值在顶点或端点取得，先判断对称轴落在哪里。'],
    metadata: [
      { source: 'book', file_id: 'book', page: 61 },
      { source: 'book', file_id: 'book', page: 64, parameters: { top_k: 4 } },
    ],
    distances: [0.62, 0.91],
  },
  {
    source: { id: items[1].link, name: 'OpenStax', url: items[1].link },
    document: ['The graph of a quadratic function is a parabola.'],
    metadata: [{ source: items[1].link, name: items[1].title }],
    distances: [0.47],
  },
  {
    source: { id: 'exam', name: '高一上学期期中卷讲评.pdf' },
    document: ['第 12 题：解出 $\\pm 2$ 以后没有检验前提。'],
    metadata: [{ source: 'exam' }],
    distances: [0.31],
  },
];

const code = 'import math\n\nprint(math.sqrt(2))';
const thought = `<details type="reasoning" done="true" duration="3">
<summary>Thought for 3 seconds</summary>
先看对称轴，再分三种情况。
</details>\n\n`;

/** Every state that an answer can be in; several entries are its versions. */
export const answers: Record<string, Partial<ChatMessage>[]> = {
  'Nothing yet': [{ content: '', done: false }],
  'Looking things up': [{ content: '', done: false, statusHistory: searching }],
  Arriving: [{ content: answer.slice(0, 160), done: false, statusHistory: searched }],
  Finished: [
    {
      content: thought + answer,
      statusHistory: searched,
      sources,
      followUps: ['如果区间改成 $[2, 5]$，答案会变吗？', '最大值也要分三种情况讨论吗？'],
    },
  ],
  'Several versions': [
    { content: '答案是 3。' },
    { content: '答案是 2。' },
    { content: '答案是 $2$。' },
  ],
  Failed: [{ content: '', error: { content: '模型没能完成这次回答，请重试。' } }],
  'Failed halfway': [
    { content: '先把函数配方，再看对称轴', error: { content: 'The provider closed the line.' } },
  ],
  'Error as text': [{ content: '今天的额度已经用完，明天 8 点后可以继续。', error: true }],
  Interrupted: [{ content: '先把函数配方，再看对称轴', interrupted: true }],
  'Stopped before a word': [{ content: '' }],
  'One search': [{ content: '查到了两处说明。', statusHistory: [searched[2]] }],
  'A failed step': [
    {
      content: '没有查到资料，下面按课本来讲。',
      statusHistory: [
        searching[0],
        { description: 'Fetch failed' },
        { action: 'sources_retrieved', count: 0 },
      ],
    },
  ],
  'Code runs': [
    {
      content: '我算了一遍。',
      code_executions: [
        { id: '1', name: '开平方', language: 'python', code },
        {
          id: '2',
          name: '开平方',
          language: 'python',
          code,
          result: {
            output: '1.4142135623730951',
            files: [{ name: '结果.csv', url: '/static/result.csv' }],
          },
        },
        {
          id: '3',
          name: '读取一份名字很长很长、长得在一行里怎么也放不下的成绩表',
          language: 'python',
          code,
          result: { error: "FileNotFoundError: 'marks.csv'", output: 'reading…' },
        },
        { id: '4', name: '空跑', language: 'python', code: 'pass', result: {} },
      ],
    },
  ],
  'With pictures and files': [
    {
      content: '画好了。',
      files: [
        { type: 'image', url: '/static/tarnis-icon-512.png', name: '抛物线' },
        { type: 'file', name: '抛物线.pdf', url: 'https://example.com/a.pdf', size: 20480 },
      ],
    },
  ],
};
