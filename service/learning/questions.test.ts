/*
 * Feeds lessons and pasted papers to questionsInText through one helper, and pairs of answers
 * straight to markAnswer. Drawing questions involves chance, so the expectations are either
 * properties that hold for every draw or results that sorting by kind and place makes the same
 * each time.
 */
import { expect, test } from 'vitest';
import { markAnswer, REASONS } from './marking.ts';
import type { Kind } from './questions.ts';
import { GAP, questionsInText } from './questionsInText.ts';

/**
 * The heading is cut at its colon, which makes 浮力 the topic. Three distinct states leave two wrong
 * ones for each thing, the fewest that a choice accepts.
 */
const LESSON = `# 浮力：从头讲起

浮力是液体对物体**向上**的托力。

| 物体 | 状态 | 浮力 |
| --- | --- | --- |
| 木块 | 漂浮 | 3 N |
| 铁块 | 沉底 | 5 N |
| 鸡蛋 | 悬浮 | 6 N |

- **称重法**：用两次示数之差。
- **平衡法**：漂浮时浮力等于重力。
- **原理法**：用密度和体积相乘。

## 自测

1. 木块为什么浮着？
2. It ____ (float) yesterday.

**答案**　1. 浮力等于重力。　2. floated`;

/**
 * Thirty is more than these texts can give, so by default the count cuts nothing off.
 */
const ask = (text: string, kinds: Kind[], count = 30) =>
  questionsInText(text, { count, kinds, difficulty: 'mixed' });

test('every question is answered by the text, and a wrong choice is never right', () => {
  const statuses = { 木块: '漂浮', 铁块: '沉底', 鸡蛋: '悬浮' };
  // Wrong options and the truth of a statement are random, so a single pass could miss a bad draw.
  for (let round = 0; round < 20; round++) {
    for (const { type, question, options, answer } of ask(LESSON, ['choice', 'true_false'])) {
      expect(options).toContain(answer);
      expect(new Set(options).size).toBe(options.length);
      // A choice shows the gap as its status, a statement shows a claimed one: 木块 with 沉底 must be
      // 错误. Questions from elsewhere don't match and are skipped.
      const [, thing, status] = /\*\*(.+)\*\* · 状态：(.+)/.exec(question) ?? [];
      if (!thing || !(thing in statuses)) continue;
      const right = statuses[thing as keyof typeof statuses];
      expect(answer).toBe(type === 'choice' ? right : status === right ? '正确' : '错误');
    }
  }
});

test.each([
  ['The first public railway opened in 1825 near Darlington.', '1825'],
  ['A glacier is a large body of ice that moves over land.', 'glacier'],
])('plain English has something to ask: %s', (text, answer) => {
  // An array in toMatchObject must also agree in length, so exactly one question may come out.
  expect(ask(text, ['blank'])).toMatchObject([{ answer }]);
});

// The first row needs "1-2 CB" spread out to "1. C 2. B"; in the second, 【解析】 ends the answer
// before it.
test.each([
  ['below all', '', '', '参考答案\n1-2 CB\n3. 340'],
  ['each with its own', '答案：C\n', '【答案】B【解析】略\n', '答案：340'],
])('a paper that is pasted keeps its questions and options: answers %s', (_, one, two, end) => {
  // A filled insert ends with a line break, so that the next number still begins a line.
  const paper = `测验\n1.能导电的是（ ）\nA. 橡胶 B. 玻璃 C. 铜\n${one}2. 会沉的是（ ）\nA．木块\nB．铁块\n${two}3、声速约为__m/s。\n${end}`;
  const made = ask(paper, ['choice', 'blank', 'short']);
  // Letters have become the text of their options, and two underscores the full gap.
  expect(made).toMatchObject([
    { type: 'choice', question: '能导电的是（ ）', options: ['橡胶', '玻璃', '铜'], answer: '铜' },
    { type: 'choice', question: '会沉的是（ ）', options: ['木块', '铁块'], answer: '铁块' },
    { type: 'blank', question: `声速约为${GAP}m/s。`, answer: '340' },
  ]);
});

// Where numbers repeat, headings decide. Without them in the key, 甲 and 乙 both claim "1．丁" and are
// dropped, while 丙 is the only 2 and gets 戊. In "1. 2.22 2. 3" the digit behind the point keeps
// 2.22 from passing for number 2.
test.each([
  [
    'a corrected paper, not in the words of its student',
    '1.冰在几度熔化？\n我的答案：4 ℃\n正确答案：0 ℃\n2.25的平方根 我的答案：\n√25=5\n正确答案：±5',
    ['冰在几度熔化？ > 0 ℃', '25的平方根 > ±5'],
  ],
  [
    'a sheet of sums, one of which begins with the next number',
    '1. 写出得数。\n1.2+0.8=\n2. 列竖式计算。\n6.3+2.7=\n3.4-1.5=\n答案：\n1. 2\n2. 9；1.9',
    ['写出得数。\n1.2+0.8= > 2', '列竖式计算。\n6.3+2.7=\n3.4-1.5= > 9；1.9'],
  ],
  [
    'workings, whole',
    '1.一共多少元？\n答案：1.5×3=4.5\n4.5+5.6=10.1（元）\n2.几千米？\n答案：300千米',
    ['一共多少元？ > 1.5×3=4.5\n4.5+5.6=10.1（元）', '几千米？ > 300千米'],
  ],
  ['a corrected paper only where it says what is right', '1.水在几度沸腾？我的答案：90 ℃ ✗', []],
  [
    'a key of figures',
    '1. 甲？\n2. 乙？\n3. 丙？\n答案：1. 2.22 2. 3 3. 5',
    ['甲？ > 2.22', '乙？ > 3', '丙？ > 5'],
  ],
  [
    'a corrected paper with its answers at the end',
    '1.甲？\n我的答案：4\n2.乙？\n我的答案：5\n参考答案\n1.丙 2.丁',
    ['甲？ > 丙', '乙？ > 丁'],
  ],
  [
    'a Word paper, whose parts count from 1',
    '一、选择题（每题 3 分）\n\n1．甲是（　）\n\nA．一\tB．二\n\n二、解答题\n\n1．25的平方根？\n\n2．如图．\n\n(1) 求高；\n\n参考答案\n\n一、选择题\n\n1．B\n\n二、解答题\n\n1．±5　2．(1) 3',
    ['甲是（　） > 二', '25的平方根？ > ±5', '如图．\n(1) 求高； > (1) 3'],
  ],
  [
    'answers that may belong to two questions: neither',
    '一、填空\n1．甲\n二、解答\n1．乙\n2．丙\n答案\n1．丁 2．戊',
    ['丙 > 戊'],
  ],
])('an exam takes its answers from %s', (_, paper, questions) => {
  const made = ask(paper, ['choice', 'short']);
  expect(made.map(({ question, answer }) => `${question} > ${answer}`)).toEqual(questions);
});

test('exercises bring their own answers, and nothing is asked twice', () => {
  const written = ask(LESSON, ['blank', 'short']);
  expect(written).toContainEqual(
    expect.objectContaining({
      type: 'short',
      question: '木块为什么浮着？',
      answer: '浮力等于重力。',
      knowledge_points: ['浮力'],
    }),
  );
  // With both kinds wished for, a gap that suits a blank is withheld from the short questions.
  expect(written).toContainEqual(
    expect.objectContaining({
      type: 'blank',
      question: `It ${GAP} (float) yesterday.`,
      answer: 'floated',
    }),
  );
  expect(new Set(written.map(({ question }) => question)).size).toBe(written.length);
  expect(ask(LESSON, ['short'], 2)).toHaveLength(2);
  // Neither kind finds a fact here, so both drop out and the loop ends.
  expect(ask('太短', ['choice', 'short'])).toEqual([]);
  // What gives no choices can still be asked for in words.
  expect(ask('浮力是液体向上托的力。重力是地球吸引物体的力。', ['choice', 'short'])).toHaveLength(
    2,
  );
});

// A missing unit is forgiven, but another unit or a lost sign is not.
test.each([
  ['2 N', '2', REASONS.right],
  ['$2\\ \\text{N}$', '2 N', REASONS.right],
  ['2 N', '2 kg', REASONS.wrong],
  ['$-4$', '4', REASONS.wrong],
  ['has written', ' Has  written. ', REASONS.right],
  ['不变', '变', REASONS.wrong],
  ['漂浮的物体只受重力和浮力，二力平衡', '物体只受重力和浮力', REASONS.partly],
  ['', '随便', REASONS.unknown],
  ['B', '', REASONS.empty],
])('%s answered with %j: %s', (answer, given, reason) =>
  expect(markAnswer({ question: '', answer, given }).comment).toBe(reason),
);

// Letter and text count as the same choice on either side, in either case: b is the second option,
// 下沉.
test.each([
  ['B', '下沉', 1],
  ['下沉', 'b', 1],
  ['下沉', '上浮', 0],
])('the option %s chosen as %s', (answer, given, share) =>
  expect(markAnswer({ question: '', options: ['上浮', '下沉'], answer, given }).share).toBe(share),
);
