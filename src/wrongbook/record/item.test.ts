/*
 * Pins down how the data of a mistake is read, edited, written back and filtered. Stored items use
 * several field names and shapes for the same thing, so the tables feed many variants to the
 * readers and expect one result. The form tests go from data to form and back, where untouched
 * fields must survive. The current time is passed in as a number, so no clock has to be faked.
 */
import { expect, test } from 'vitest';
import type { WrongbookItem } from '#api/wrongbook.ts';
import type { UnknownRecord } from '#base/records.ts';
import { filterWrongbookItems, noFilter } from '#wrongbook/record/itemFilter.ts';
import {
  buildItemDataFromForm,
  buildItemEditForm,
  buildItemFormFromParsed,
  emptyItemForm,
} from '#wrongbook/record/itemForm.ts';
import {
  getItemAnswer,
  getItemExtraFields,
  getItemKnowledgePoints,
  getItemQuestion,
  getItemSourceKind,
  getItemSubject,
  getItemTags,
  getItemTitle,
} from '#wrongbook/record/item.ts';
import { getItemOptions } from '#wrongbook/record/options.ts';
import { getReviewStatus, matchesReviewFilter } from '#wrongbook/record/review.ts';
import { toMilliseconds } from '#wrongbook/record/values.ts';

/**
 * `more` sets what lies beside `data`, such as `source_file_id` and `meta`.
 */
const item = (data: UnknownRecord, more: Partial<WrongbookItem> = {}): WrongbookItem => ({
  id: 'm1',
  data,
  ...more,
});
/**
 * `t` gives back its key, so expected texts are keys with their placeholders unfilled, like
 * 'Mistake {{number}}'.
 */
const language = { language: 'en-US', t: (key: string) => key } as Parameters<
  typeof getItemTitle
>[2];

// Each row must end as A with '3' and B with '4': numbers become text, and missing letters follow
// from the position. In the last row the label '3' has an empty text beside it, so it moves into
// the text and the letter A is given anew.
test.each<[string, UnknownRecord]>([
  ['lines of text', { options: 'A. 3\nB. 4' }],
  ['texts with their letters', { choices: ['A. 3', 'B)4'] }],
  ['texts alone', { candidates: ['3', '4'] }],
  ['a map', { options: { A: '3', B: 4 } }],
  [
    'records of other names',
    {
      choice_options: [
        { key: 'A', content: '3' },
        { option: 'B', value: 4 },
      ],
    },
  ],
  ['a label in place of a text', { options: [{ label: '3', text: '' }, { text: '4' }] }],
])('options stored as %s are the same options', (_, data) => {
  expect(getItemOptions(item(data))).toEqual([
    { label: 'A', text: '3' },
    { label: 'B', text: '4' },
  ]);
});

// A row without a second value must come back unchanged. '1. 3.5 N' loses its label, but '1.5 N'
// is a number, '3:4' a ratio and 'A、B 两点' a phrase. In the last row one line has no label, so the
// 'A.' of the other stays too.
test.each([
  ['1) 5', '5'],
  ['一、正确\n二、错误', '正确|错误'],
  ['A. 3.5 N\nB.3.9 N\nD. 4.8 N', '3.5 N|3.9 N|4.8 N'],
  ['1. 3.5 N\n2. 4.5 N', '3.5 N|4.5 N'],
  ['1.5 N\n2.5 N\n3.5 N'],
  ['0.65\n0.75'],
  ['3:4\n4:5'],
  ['8：30\n9：30'],
  ['A、B 两点\nB、C 两点'],
  ['一、二象限\n二、三象限'],
  ['C: 碳\nH: 氢'],
  ['A. 3\n4'],
])('of the options %j only labels are taken off', (written, texts = written) => {
  // Joining by a bar also checks where one option ends and the next begins.
  const read = getItemOptions(item({ options: written })).map(({ text }) => text);
  expect(read.join('|')).toBe(texts.replaceAll('\n', '|'));
});

test('a missing option keeps its letter, and an empty list beats an older field', () => {
  // The null in second place is dropped but uses up the letter B, so an answer 'C' still points to
  // 'y'.
  expect(getItemOptions(item({ options: ['x', null, 'y'] })).map(({ label }) => label)).toEqual([
    'A',
    'C',
  ]);
  expect(getItemOptions(item({ options: [], choices: ['x'] }))).toEqual([]);
});

// The readers run while this table is built, so one that throws stops the file from loading
// instead of failing its row. A blank text falls through to the next field, but an empty tag list
// stands. Knowledge points in one text are split at Chinese commas and line breaks, tags in one
// text are not. For the source, a chat title or 'homework' beats the file id, and 'import' counts
// as unknown. 1700000000 is taken as seconds and multiplied by 1000, while 1700000000000 already
// is milliseconds.
test.each<[unknown, unknown]>([
  [getItemQuestion(item({ question: { text: '求 x' } })), '求 x'],
  [getItemQuestion(item({ question: '', title: '题' })), '题'],
  [getItemTitle(item({}), 4, language), 'Mistake {{number}}'],
  [getItemAnswer(item({ correct_answer: '', answer: 'B' })), 'B'],
  [
    getItemKnowledgePoints(item({ knowledge: '函数，方程、不等式\n数列' })),
    ['函数', '方程', '不等式', '数列'],
  ],
  [getItemTags(item({ tags: '函数，易错' })), ['函数，易错']],
  [getItemTags(item({ tags: [], knowledge_points: ['函数'] })), []],
  [getItemTags(item({ knowledge_points: ['函数'] })), ['函数']],
  [getItemSubject(item({ subject: ' ', knowledge_points: ['函数'] })), '函数'],
  [getItemSourceKind(item({ source_chat_title: 'x' }, { source_file_id: 'f' })), 'chat'],
  [getItemSourceKind(item({}, { source_file_id: 'f' })), 'file'],
  [getItemSourceKind(item({}, { meta: { source: 'manual' } })), 'manual'],
  [getItemSourceKind(item({}, { source_file_id: 'f', meta: { source: 'homework' } })), 'homework'],
  [getItemSourceKind(item({}, { meta: { source: 'import' } })), 'unknown'],
  [getItemExtraFields(item({ question: 'x', 得分: '2 / 6', empty: '' })), [['得分', '2 / 6']]],
  [toMilliseconds('1700000000'), 1_700_000_000_000],
  [toMilliseconds(1_700_000_000_000), 1_700_000_000_000],
  [toMilliseconds('soon'), 0],
])('reads %j as %j', (read, expected) => expect(read).toEqual(expected));

const now = 1_800_000_000;
// Something due exactly now is due, one second later it is still 'learning', and 'mastered' wins
// over a due time long past.
test.each([
  ['mastered', { status: 'mastered', due_at: 1 }],
  ['due', { status: 'learning', due_at: now }],
  ['learning', { status: 'learning', due_at: now + 1 }],
  ['new', {}],
] as const)('is %s with %j', (expected, state) =>
  expect(getReviewStatus(state, now)).toBe(expected),
);

test('a review counts for exactly seven days', () => {
  // 604800 seconds: a review of exactly that age still counts, one a second older does not.
  const week = 7 * 86_400;
  expect(matchesReviewFilter({ reviewed_at: now - week }, 'reviewed_7', now)).toBe(true);
  expect(matchesReviewFilter({ reviewed_at: now - week - 1 }, 'reviewed_7', now)).toBe(false);
});

/**
 * Fill-ins for fields left blank: the first for the student's answer, the second for tags and
 * knowledge points.
 */
const labels = { notRecorded: 'none', manualEntry: 'by hand' };

test('correcting a typo keeps all that the editor cannot show', () => {
  const known = item({
    question: '求 x 的直',
    options: [
      { label: '甲', text: '第一行\n第二行' },
      { label: '乙', text: 'y' },
    ],
    correct_answer: '甲',
    solution: '另一种写法',
    knowledge_points: ['方程', '检验'],
    tags: '易错',
    subject: '数学',
    type: 'choice',
  });
  const form = { ...buildItemEditForm(known), question: '求 x 的值' };
  // Fields whose form text did not change keep their stored shape: the labels 甲 and 乙, the line
  // break within an option, `solution`, and tags as one text. Only the question changes, and the
  // absent student answer is filled in.
  expect(buildItemDataFromForm(form, known, labels)).toEqual({
    ...known.data,
    question: '求 x 的值',
    student_answer: 'none',
  });
  // Once edited, the tags become a list split at the comma, while the knowledge points stay as
  // they were.
  const tagged = buildItemDataFromForm({ ...form, tags: '易错, 常考' }, known, labels);
  expect(tagged).toMatchObject({ tags: ['易错', '常考'], knowledge_points: ['方程', '检验'] });
});

test('a new mistake holds what its kind needs', () => {
  const form = {
    ...emptyItemForm(),
    question: ' 1 + 1 ',
    answer: 'B',
    options: '1\n\n2',
    type: 'short',
  };
  // The blank line uses up the letter B, so '2' becomes C. Having options turns 'short' into
  // 'choice', the question is trimmed, and the answer is written under both of its names.
  expect(buildItemDataFromForm(form, undefined, labels)).toEqual({
    question: '1 + 1',
    options: [
      { label: 'A', text: '1' },
      { label: 'C', text: '2' },
    ],
    student_answer: 'none',
    answer: 'B',
    correct_answer: 'B',
    analysis: '',
    knowledge_points: ['by hand'],
    tags: ['by hand'],
    type: 'choice',
  });
});

test('what a model has read fills the form, each tag once', () => {
  // Anything unreadable gives undefined, so callers need a fallback, as `UnansweredQuestion` has
  // in `emptyItemForm`.
  expect(buildItemFormFromParsed('nothing')).toBeUndefined();
  expect(
    buildItemFormFromParsed({
      title: '题',
      standard_answer: 4,
      choices: { A: 3, B: 4 },
      tags: ['函数'],
      knowledge_points: ['函数', '方程'],
    }),
  ).toMatchObject({
    question: '题',
    answer: '4',
    options: 'A. 3\nB. 4',
    tags: '函数, 方程',
    type: 'other',
  });
});

test('a filter looks at every text, and all its words must hold', () => {
  const items = [
    item({ question: '浮力', options: ['沉底'], subject: '物理' }, { id: '1' }),
    item({ question: '方程', analysis: '浮力的算法', subject: '数学' }, { id: '2' }),
  ];
  // Keyed by item id. The first item has no state, so only the second can be found as mastered.
  const states = { 2: { item_id: '2', status: 'mastered' as const } };
  const found = (filter: object) =>
    filterWrongbookItems(
      items,
      { ...noFilter(), ...filter },
      { selected: new Set(['1']), states, language },
    )
      .map(({ id }) => id)
      .join();
  // Spaces around the query are ignored, and 浮力 is found in one item's question and the other's
  // analysis. 沉底 is found in an option, and 'mastered' through the review state. Adding the
  // subject 数学 leaves only item 2, since both conditions must hold.
  expect([
    found({ query: ' 浮力 ' }),
    found({ query: '沉底' }),
    found({ query: 'mastered' }),
    found({ query: '浮力', subject: '数学' }),
    found({ selectedOnly: true }),
    found({ review: 'mastered' }),
  ]).toEqual(['1,2', '1', '2', '2', '1', '2']);
});
