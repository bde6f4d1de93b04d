/*
 * Runs groupByModel on small trees of one question with several answers and compares only the ids
 * of the answers shown, in the order of the models asked.
 */
import { expect, test } from 'vitest';
import { groupByModel } from '#chat/messages/modelGroups.ts';
import type { ChatMessage, MessageTree } from '#chat/types.ts';

/**
 * The answers become children in the order given, which stands for their age, so the last one
 * counts as the newest. Fields of an answer override the defaults spread before them.
 */
function ask(models: string[], ...answers: Partial<ChatMessage>[]): MessageTree {
  const childrenIds = answers.map(({ id }) => id!);
  const all = [
    { id: 'q', parentId: null, models, childrenIds },
    ...answers.map((answer) => ({ parentId: 'q', childrenIds: [], ...answer })),
  ] as ChatMessage[];
  return { messages: Object.fromEntries(all.map((one) => [one.id, one])), currentId: null };
}

const twice = ask(
  ['x', 'y'],
  { id: 'x1', model: 'x', modelIdx: 0 },
  { id: 'y1', model: 'y', modelIdx: 1 },
  { id: 'x2', model: 'x', modelIdx: 0 },
);

// With y1 selected and nothing chosen, x has the answers x1 and x2 and shows x2, its last. Answers
// without modelIdx are matched by model name, so b and a come out as a, b, the order of the
// models.
test.each([
  ['the newest of each other model', twice, 'y1', [], ['x2', 'y1']],
  ['the one on the branch, though it is older', twice, 'x1', [], ['x1', 'y1']],
  ['the one looked at last, once another model is selected', twice, 'y1', ['x1'], ['x1', 'y1']],
  [
    'one model twice',
    ask(['x', 'x'], { id: '1', modelIdx: 0 }, { id: '2', modelIdx: 1 }),
    '1',
    [],
    ['1', '2'],
  ],
  [
    'answers without a place',
    ask(['x', 'y'], { id: 'b', model: 'y' }, { id: 'a', model: 'x' }),
    'a',
    [],
    ['a', 'b'],
  ],
  [
    'no model that has not answered',
    ask(['x', 'y'], { id: 'y1', model: 'y', modelIdx: 1 }),
    'y1',
    [],
    ['y1'],
  ],
  ['no groups where the model stands as a text', ask('x' as never, { id: 'a' }), 'a', [], []],
] as const)('shows %s', (_name, tree, selected, chosen, shown) => {
  const groups = groupByModel(tree, selected, new Set<string>(chosen));
  expect(groups.map((group) => group.shown.id)).toEqual(shown);
});
