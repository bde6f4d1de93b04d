import { expect, test } from 'vitest';
import {
  EMPTY_TREE,
  appendMessage,
  changeMessage,
  newMessage,
  removeMessage,
} from '#chat/record/messageTree.ts';
import { applyChanges, changesBetween } from '#chat/record/treeChanges.ts';
import type { MessageTree } from '#chat/types.ts';

const add = (tree: MessageTree, id: string, parentId: string | null, content = id) => {
  const role = id.startsWith('q') ? 'user' : 'assistant';
  return appendMessage(tree, { ...newMessage(parentId, { role, content, done: true }), id });
};
const start = add(add(EMPTY_TREE, 'q1', null), 'a1', 'q1');

const merge = (ours: MessageTree, theirs: MessageTree) => {
  const changes = changesBetween(start, ours);
  // As a tab keeps them over a reload.
  return applyChanges(structuredClone(theirs), JSON.parse(JSON.stringify(changes)));
};

test('two windows that asked on keep both questions, side by side', () => {
  const merged = merge(add(start, 'q2', 'a1'), add(start, 'q3', 'a1'));
  expect(merged.messages.a1.childrenIds.toSorted()).toEqual(['q2', 'q3']);
  expect(merged.currentId).toBe('q2');
});

test('edits on both sides hold, and what was deleted here stays away', () => {
  const ours = changeMessage(start, 'q1', { content: 'Edited' });
  const theirs = changeMessage(start, 'a1', { content: 'Edited elsewhere' });
  const texts = Object.values(merge(ours, theirs).messages).map(({ content }) => content);
  expect(texts).toEqual(['Edited', 'Edited elsewhere']);
  expect(Object.keys(merge(removeMessage(start, 'a1'), theirs).messages)).toEqual(['q1']);
});

test.each([
  ['the service, which has more', 'Half', 'Half and whole', 'Half and whole'],
  ['this window, which read the stream itself', 'Half', '', 'Half'],
])('of an answer that was growing, the text comes from %s', (_who, here, there, expected) => {
  const slot = changeMessage(start, 'a1', { content: here, done: false });
  const merged = merge(slot, changeMessage(start, 'a1', { content: there }));
  expect(merged.messages.a1.content).toBe(expected);
});
