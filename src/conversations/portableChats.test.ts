/*
 * Writes chats to a portable file and reads them in again, then tries the reader on chats written
 * by hand, on values that it must answer with null and on files that it must refuse.
 */
import { expect, test } from 'vitest';
import type { ChatRecord } from '#chat/types.ts';
import {
  convertPortableChatExportToImportRecords as read,
  createPortableChatExport,
} from '#conversations/portableChats.ts';

/**
 * Both b and c answer a. currentId picks c, so the branch is a, c, and the older answer b must not
 * reach the file.
 */
const tree = {
  currentId: 'c',
  messages: {
    a: { id: 'a', parentId: null, role: 'user', content: 'Why?' },
    b: { id: 'b', parentId: 'a', role: 'assistant', content: 'An older answer' },
    c: {
      id: 'c',
      parentId: 'a',
      role: 'assistant',
      content: [
        { type: 'text', text: '**So**' },
        { type: 'image_url', image_url: { url: 'x' } },
      ],
    },
  },
};

test('a file holds the words of the branch on screen, and brings them back', () => {
  // Three cases in one list: a row whose chat brings its own title and a tree, an entry that is no
  // record and drops out, and a bare chat with a number as its title, whose only message is all
  // thinking and so leaves none.
  const rows = [
    { title: 'Row', chat: { title: '# One', history: tree } },
    'no chat',
    { title: 7, messages: [{ role: 'assistant', content: '<think>Hm</think>' }] },
  ];
  const file = createPortableChatExport(rows, { image: '图片' });
  expect(file.chats).toEqual([
    {
      title: 'One',
      messages: [
        { role: 'user', content: 'Why?' },
        { role: 'assistant', content: 'So\n[图片]' },
      ],
    },
    { title: '7', messages: [] },
  ]);

  // Goes through text and back, as a real file does, so the reader gets only what JSON can hold.
  const [first, second] = read(JSON.parse(JSON.stringify(file)))!.map(
    ({ chat }) => chat as ChatRecord,
  );
  expect(first.messages!.map(({ content }) => content)).toEqual(['Why?', 'So\n[图片]']);
  expect(first.history.currentId).toBe(first.messages![1].id);
  expect(second).toMatchObject({ title: '7', messages: [], history: { currentId: null } });
});

const format = 'tarnis-chat-export';
/**
 * The first role is padded and Chinese, and its text ends in a Windows line break; both get
 * tidied. The second message has no text and a role that the reader doesn't know, so it is
 * dropped.
 */
const good = { title: 7, messages: [{ role: ' 助手 ', content: 'Yes\r\n' }, { role: 'system' }] };
/**
 * Without the control character and the blank nothing is left of this title, which brings in "New
 * Chat".
 */
const nameless = { title: '\u0001 ', messages: [] };

test.each([
  ['a damaged entry is left out', { format, version: 1, chats: [good, 'x'] }, ['7: Yes']],
  ['a chat written by hand', good, ['7: Yes']],
  ['several of them', [good, nameless], ['7: Yes', 'New Chat: ']],
  ['one that is none', [good, { title: 'x' }], null],
  ['an empty list', [], null],
  ['records for the import', { chat: {}, messages: [] }, null],
  ['a text', 'x', null],
])('%s', (_, value, expected) => {
  const titles = read(value)?.map(({ chat }) => {
    const { title, messages } = chat as { title: string; messages: { content: string }[] };
    return `${title}: ${messages.map(({ content }) => content).join()}`;
  });
  expect(titles ?? null).toEqual(expected);
});

// The version is compared strictly: the text '1' is refused, although the message then reads as if
// it were the number.
test.each([
  [{ format, version: 2, chats: [] }, 'Unsupported Tarnis chat export version: 2'],
  [{ format, version: '1', chats: [] }, 'Unsupported Tarnis chat export version: 1'],
  [{ format, version: 1 }, 'Invalid Tarnis chat export.'],
])('%j is refused', (value, message) => {
  expect(() => read(value)).toThrow(message);
});
