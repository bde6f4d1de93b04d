/*
 * Checks how message trees are walked, built, switched between versions and cut. Trees are written
 * as links, where 'a1 < q1' puts a1 below q1 and a name alone is a root; the second argument is
 * the message on screen.
 */
import { expect, test } from 'vitest';
import { linksOf, treeOf } from '#chat/fixtures/trees.ts';
import {
  buildHistoryFromMessages,
  collectBranchMessages,
  newestLeaf,
  removeMessage,
  showSibling,
} from '#chat/record/messageTree.ts';

// The parentId 7 has to find the key '7', as ids are compared as texts. The last case asks for
// entry 0 of a list, which must not pass for a message.
test.each([
  ['a whole branch', { a: { parentId: null }, 7: { parentId: 'a' }, c: { parentId: 7 } }, 'c', 3],
  ['a circle once', { a: { parentId: 'b' }, b: { parentId: 'a' } }, 'a', 2],
  ['up to a missing parent', { a: { parentId: 'gone' } }, 'a', 1],
  ['up to a damaged one', { a: 5, b: { parentId: 'a' } }, 'b', 1],
  ['nothing without an id', { a: { parentId: null } }, null, 0],
  ['nothing from a list', [{ parentId: null }], 0, 0],
])('walks %s', (_, messages, id, length) => {
  expect(collectBranchMessages({ messages, currentId: null }, id)).toHaveLength(length);
});

test('chains records under new ids', () => {
  // The null is skipped without breaking the chain, so the second record hangs directly below the
  // first.
  const tree = buildHistoryFromMessages([{ id: 'old', content: '1' }, null, { content: '2' }]);
  const [first, second] = collectBranchMessages(tree, tree.currentId);
  expect(first).toMatchObject({ content: '1', parentId: null, childrenIds: [second.id] });
  expect(second).toMatchObject({ content: '2', parentId: first.id, childrenIds: [] });
  expect(first.id).not.toBe('old');
});

/**
 * From q1 the last child leads over a2 and q2 to a3, while q3 is a second root without children.
 */
const forked = treeOf('q1, a1 < q1, a2 < q1, q2 < a2, a3 < q2, q3', 'a1');

test.each([
  ['the newest end of a branch', 'q1', 'a3'],
  ['the last root when none is named', null, 'q3'],
])('shows %s', (_, from, leaf) => {
  expect(newestLeaf(forked, from)).toBe(leaf);
});

// Places are kept in range: 5 becomes 1, which is a2, and its newest end is a3. NaN leaves the
// tree as it is. Roots count as versions of each other, so q1 leads to q3.
test.each([
  ['a1', 5, 'a3'],
  ['a2', -1, 'a1'],
  ['a1', 0, 'a1'],
  ['a1', NaN, 'a1'],
  ['q1', 1, 'q3'],
])('version %s to place %s shows %s', (id, index, leaf) => {
  expect(showSibling(forked, id, index).currentId).toBe(leaf);
});

// In the first case q2 takes a2 and a3 along, and q3, which followed a3, moves below a1. The
// message on screen changes only if it was removed itself, as with a1 in the fourth case.
test.each([
  [
    'a question goes with its answers, and the next one follows the answer before',
    treeOf('q1, a1 < q1, q2 < a1, a2 < q2, a3 < q2, q3 < a3, a4 < q3', 'a4'),
    'q2',
    'q1, a1 < q1, q3 < a1, a4 < q3',
    'a4',
  ],
  [
    'the first question leaves the next ones as roots',
    treeOf('q1, a1 < q1, q2 < a1', 'q2'),
    'q1',
    'q2',
    'q2',
  ],
  [
    'a version of an answer leaves what followed it to the version that remains',
    treeOf('q1, a1 < q1, a2 < q1, q2 < a2, a3 < q2', 'a3'),
    'a2',
    'q1, a1 < q1, q2 < a1, a3 < q2',
    'a3',
  ],
  [
    'the version on screen gives way to the one that remains',
    treeOf('q1, a1 < q1, a2 < q1', 'a1'),
    'a1',
    'q1, a2 < q1',
    'a2',
  ],
  [
    'a question that came to hang below the first one stays when that goes',
    treeOf('q1, q2 < q1, a1 < q1, a2 < q2', 'a2'),
    'q1',
    'q2, a2 < q2',
    'a2',
  ],
  ['the only message leaves nothing', treeOf('q1', 'q1'), 'q1', '', null],
])('%s', (_, tree, id, links, currentId) => {
  const rest = removeMessage(tree, id);
  expect([linksOf(rest), rest.currentId]).toEqual([links, currentId]);
});
