import { expect, test } from 'vitest';
import { normalizeChatRecord } from '#chat/record/recordRepair.ts';

const longText = 'x'.repeat(512);

/** What the repair made of a tree: each message as "role parent > children". */
function shapeOf(history: unknown) {
  const tree = normalizeChatRecord({ history })!.history;
  const messages = Object.values(tree.messages).map(({ id, role, parentId, childrenIds }) => [
    id,
    `${role ?? '-'} ${parentId ?? 'root'} > ${childrenIds.join(' ')}`,
  ]);
  return { ...Object.fromEntries(messages), currentId: tree.currentId };
}

test.each([
  ['nothing', null],
  ['a list', []],
  ['a text', 'chat'],
])('%s is no chat', (_, stored) => {
  expect(normalizeChatRecord(stored)).toBeNull();
});

test('an empty record is an empty chat', () => {
  expect(normalizeChatRecord({})).toEqual({
    title: '',
    models: [''],
    history: { messages: {}, currentId: null },
    params: {},
    files: [],
  });
});

test.each([
  [{ models: [' a ', 'a', 5, ''] }, ['a']],
  [{ models: [], model: 'b' }, ['']],
  [{ model: ' b ' }, ['b']],
  [{ models: ' ' }, ['']],
])('the models of %j are %j', (stored, models) => {
  expect(normalizeChatRecord(stored)!.models).toEqual(models);
});

test.each([
  [
    'parents that are missing or the message itself',
    { messages: { a: { parentId: 'gone' }, b: { parentId: 'b' } } },
    { a: '- root > ', b: '- root > ', currentId: 'b' },
  ],
  [
    'a circle',
    { messages: { a: { parentId: 'c' }, b: { parentId: 'a' }, c: { parentId: 'b' } } },
    { a: '- root > b', b: '- a > c', c: '- b > ', currentId: 'c' },
  ],
  [
    'children that are listed twice, elsewhere or not at all',
    {
      messages: {
        a: { childrenIds: [' c ', 'c', 'd'] },
        b: { parentId: 'a' },
        c: { parentId: 'a' },
        d: { parentId: 'b' },
      },
      currentId: 'gone',
    },
    { a: '- root > c b', b: '- a > d', c: '- a > ', d: '- b > ', currentId: 'd' },
  ],
  [
    'roles that can be told from the fields',
    { messages: { a: { role: ' user ' }, b: { model: '' }, c: { content: '' }, d: 7 } },
    { a: 'user root > ', b: 'assistant root > ', c: '- root > ', currentId: 'c' },
  ],
  [
    'a long text without a name at the end',
    {
      messages: { a: { role: 'user' }, b: { role: 'assistant' }, c: { content: ` ${longText} ` } },
      currentId: 'c',
    },
    { a: 'user root > ', b: 'assistant root > ', c: 'assistant root > ', currentId: 'c' },
  ],
  [
    'a text too short to be an answer for certain',
    {
      messages: {
        a: { role: 'user' },
        b: { role: 'assistant' },
        c: { content: longText.slice(1) },
      },
      currentId: 'c',
    },
    { a: 'user root > ', b: 'assistant root > ', c: '- root > ', currentId: 'c' },
  ],
])('repairs %s', (_, history, expected) => {
  expect(shapeOf(history)).toEqual(expected);
});

test('an old plain list becomes one branch, and unknown fields stay', () => {
  const messages = [{ content: 'hello' }, 5, { id: 'x', rating: 1 }, { id: 'x', done: true }];
  const chat = normalizeChatRecord({ messages, meta: { from: 'import' } })!;
  expect(chat.meta).toEqual({ from: 'import' });
  expect(chat.history).toEqual({
    messages: {
      'legacy-message-1': {
        id: 'legacy-message-1',
        parentId: null,
        childrenIds: ['x'],
        content: 'hello',
      },
      x: { id: 'x', parentId: 'legacy-message-1', childrenIds: ['x-2'], rating: 1 },
      'x-2': { id: 'x-2', parentId: 'x', childrenIds: [], role: 'assistant', done: true },
    },
    currentId: 'x-2',
  });
});

test('an empty tree wins over the list, and the stored record is left alone', () => {
  const stored = { history: { messages: { a: { parentId: 'a' } } }, messages: [{ content: 'b' }] };
  const before = structuredClone(stored);
  normalizeChatRecord(stored);
  expect(stored).toEqual(before);
  const empty = { history: { messages: {} }, messages: [{ content: 'b' }] };
  expect(normalizeChatRecord(empty)!.history).toEqual({ messages: {}, currentId: null });
});
