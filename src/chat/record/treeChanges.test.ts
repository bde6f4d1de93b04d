import { expect, test } from 'vitest';
import { linksOf, treeOf } from '#chat/fixtures/trees.ts';
import { appendMessage, changeMessage, removeMessage } from '#chat/record/messageTree.ts';
import { applyChanges, changesBetween, keepRecords } from '#chat/record/treeChanges.ts';
import type { ChatMessage, MessageTree } from '#chat/types.ts';

type Step = (tree: MessageTree) => MessageTree;

const START = treeOf('q1, a1 < q1, q2 < a1, a2 < q2', 'a2');

/** "q3 < a2" below the message named; without a name below the one on screen. */
const add =
  (...lines: string[]): Step =>
  (tree) =>
    lines.reduce((grown, line) => {
      const [id, parentId = grown.currentId] = line.split(' < ');
      const role = id.startsWith('q') ? 'user' : 'assistant';
      return appendMessage(grown, { id, parentId, childrenIds: [], role, content: '' });
    }, tree);
const change =
  (id: string, fields: Partial<ChatMessage>): Step =>
  (tree) =>
    changeMessage(tree, id, fields);
const write = (id: string, content: string) => change(id, { content });
const edit = (id: string, content: string) => change(id, { content, originalContent: 'before' });
const remove =
  (...ids: string[]): Step =>
  (tree) =>
    ids.reduce(removeMessage, tree);
const steps =
  (...all: Step[]): Step =>
  (tree) =>
    all.reduce((grown, step) => step(grown), tree);
const nothing: Step = (tree) => tree;

/** What one device did is done once more to what the service has from the other. */
function join(start: MessageTree, ours: Step, theirs: Step) {
  // As the service sends a conversation, and as a device keeps changes.
  const copy = <Data>(data: Data): Data => JSON.parse(JSON.stringify(data));
  const changes = changesBetween(start, ours(start));
  const stored = copy(theirs(start));
  return changes ? applyChanges(stored, copy(changes)) : stored;
}

test.each<[string, Step, Step, string]>([
  [
    'two questions asked at the end follow one another',
    add('q4', 'a4'),
    add('q3', 'a3'),
    'q1, a1 < q1, q2 < a1, a2 < q2, q3 < a2, a3 < q3, q4 < a3, a4 < q4',
  ],
  [
    'a whole conversation that went on here stays in its order',
    add('q4', 'a4', 'q5', 'a5'),
    add('q3'),
    'q1, a1 < q1, q2 < a1, a2 < q2, q3 < a2, q4 < q3, a4 < q4, q5 < a4, a5 < q5',
  ],
  [
    'a question asked anew stays a version of the old one',
    add('q4 < a1', 'a4'),
    add('q3', 'a3'),
    'q1, a1 < q1, q2 < a1, a2 < q2, q3 < a2, a3 < q3, q4 < a1, a4 < q4',
  ],
  [
    'each side gets another answer',
    add('a4 < q2'),
    add('a3 < q2'),
    'q1, a1 < q1, q2 < a1, a2 < q2, a3 < q2, a4 < q2',
  ],
  [
    'edits on both sides hold',
    write('q1', 'Why?'),
    edit('a1', 'So.'),
    'q1: Why?, a1: So. < q1, q2 < a1, a2 < q2',
  ],
  [
    'of two edits of one message ours holds',
    write('q1', 'Why?'),
    write('q1', 'Who?'),
    'q1: Why?, a1 < q1, q2 < a1, a2 < q2',
  ],
  ['what was taken out here stays away', remove('q2'), write('q1', 'Why?'), 'q1: Why?, a1 < q1'],
  ['what was taken out there stays away', write('q1', 'Why?'), remove('q2'), 'q1: Why?, a1 < q1'],
  ['both took something out', remove('q1'), remove('q2'), ''],
  [
    'a question asked there below what is gone here moves up',
    remove('q2'),
    add('q3', 'a3'),
    'q1, a1 < q1, q3 < a1, a3 < q3',
  ],
  [
    'a question asked here below what is gone there moves up',
    add('q3', 'a3'),
    remove('q2'),
    'q1, a1 < q1, q3 < a1, a3 < q3',
  ],
  [
    'a question asked here after all of it was taken out there begins anew',
    add('q3', 'a3'),
    remove('q2', 'q1'),
    'q3, a3 < q3',
  ],
  [
    'a question rewritten there outlives its deletion here',
    remove('q2'),
    write('q2', 'Why?'),
    'q1, a1 < q1, q2: Why? < a1',
  ],
  [
    'a question rewritten here comes back',
    write('q2', 'Why?'),
    remove('q2'),
    'q1, a1 < q1, q2: Why? < a1',
  ],
  [
    'a new answer there keeps the question that was taken out here',
    remove('q2'),
    add('a3 < q2'),
    'q1, a1 < q1, q2 < a1, a3 < q2',
  ],
  [
    'a new answer here brings its question back',
    add('a3 < q2'),
    remove('q2'),
    'q1, a1 < q1, q2 < a1, a3 < q2',
  ],
  [
    'an answer edited here comes back with its question',
    edit('a2', 'So.'),
    remove('q2'),
    'q1, a1 < q1, q2 < a1, a2: So. < q2',
  ],
  [
    'an answer that was taken out while it was written stays away',
    remove('a2'),
    write('a2', 'Because'),
    'q1, a1 < q1, q2 < a1',
  ],
  ['nothing was done here', nothing, add('q3'), 'q1, a1 < q1, q2 < a1, a2 < q2, q3 < a2'],
])('%s', (_, ours, theirs, expected) => {
  const joined = join(START, ours, theirs);
  expect(linksOf(joined)).toBe(expected);
  for (const { id, childrenIds } of Object.values(joined.messages))
    expect(childrenIds.toSorted(), id).toEqual(
      Object.values(joined.messages)
        .filter(({ parentId }) => parentId === id)
        .map((child) => child.id)
        .toSorted(),
    );
});

test.each<[string, Step, Step, Partial<ChatMessage>]>([
  [
    'the service, which has more',
    change('a2', { content: 'Half', error: { content: 'Network' }, done: true }),
    change('a2', { content: 'Half and whole', done: true }),
    { content: 'Half and whole', done: true },
  ],
  [
    'this side, which read the stream itself',
    change('a2', { content: 'Half', done: true }),
    nothing,
    { content: 'Half', done: true },
  ],
  [
    'this side, where it was cut short on purpose',
    steps(edit('a2', 'Whole')),
    change('a2', { followUps: ['More?'] }),
    { content: 'Whole', followUps: ['More?'] },
  ],
])('of an answer that both have seen, the text comes from %s', (_, ours, theirs, expected) => {
  const start = change('a2', { content: '' })(START);
  const { a2 } = join(start, ours, theirs).messages;
  expect(a2).toMatchObject(expected);
  expect(a2.error).toBeUndefined();
});

test('what a lost reply had stored already is not there twice', () => {
  const asked = add('q3', 'a3');
  const answered = write('a3', 'Yes');
  const joined = join(START, steps(asked, answered), asked);
  expect(linksOf(joined)).toBe(linksOf(answered(asked(START))));
});

test.each([
  ['who is at the end is led to the new end', 'a2', 'a3'],
  ['who reads another version stays there', 'b1', 'b1'],
  ['whose message is gone sees the end', 'gone', 'a3'],
])('%s', (_, currentId, expected) => {
  const start = add('b1 < q1', 'a2 < q2')(START);
  const ours = { ...write('q1', 'Why?')(start), currentId };
  const there = { ...start, currentId: 'a2' };
  const joined = applyChanges(add('q3', 'a3')(there), changesBetween(start, ours)!);
  expect(joined.currentId).toBe(expected);
});

test('messages that did not change keep their records', () => {
  const again = keepRecords(structuredClone(write('q1', 'Why?')(START)), START);
  const same = Object.keys(START.messages).filter(
    (id) => again.messages[id] === START.messages[id],
  );
  expect(same).toEqual(['a1', 'q2', 'a2']);
});
