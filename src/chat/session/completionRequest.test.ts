/*
 * Checks what a completion request carries: the texts that end an answer, the messages with their
 * pictures, and the files sent beside them. Each function is called directly on literal data.
 */
import { expect, test } from 'vitest';
import { outgoingMessages, requestFiles, stopSequences } from '#chat/session/completionRequest.ts';
import type { ComposerFile } from '#chat/types.ts';

// Commas split before escapes are read. A real line break and \q both make JSON.parse throw, so
// they come back unchanged. The chat's empty string still beats the person's list, because ??
// passes over only null and undefined.
test.each([
  ['a, \\n', ['b'], ['a', '\n']],
  ['a,b",50%25,\\q', null, ['a', 'b"', '50%', '\\q']],
  [null, ['\n'], ['\n']],
  ['', ['a'], undefined],
])('%j in the chat and %j of the person end an answer at %j', (ofChat, ofPerson, sequences) => {
  expect(stopSequences(ofChat, ofPerson)).toEqual(sequences);
});

test('reasoning and empty answers stay here, pictures travel inside their question', () => {
  const picture = { type: 'file', content_type: 'image/png', url: 'r1' };
  const thought = '<details type="reasoning" done="true">\nHm\n</details>\nAnswer';
  const sent = outgoingMessages([
    { role: 'user', content: 'describe', files: [picture, { type: 'file', id: 'pdf' }] },
    { role: 'assistant', content: thought },
    { role: 'user', content: '' },
    { role: 'assistant', content: 'one of two', merged: { status: true, content: 'both' } },
    { role: 'assistant', content: '' },
  ]);
  // Five messages become four: an empty question keeps its place, an empty answer doesn't.
  expect(
    sent.map(({ content }) => (typeof content === 'string' ? content.trim() : content)),
  ).toEqual([
    [
      { type: 'text', text: 'describe' },
      { type: 'image_url', image_url: { url: 'r1' } },
    ],
    'Answer',
    '',
    'both',
  ]);
});

test('a document goes along on its own branch, and is not forgotten for the others', () => {
  const files: ComposerFile[] = ['one', 'two'].map((id) => ({ type: 'file', id }));
  const question = { role: 'user', content: '', files: [files[0], { type: 'image', id: 'p' }] };
  // File "one" is found through the branch and again through the question, and equal JSON merges
  // the two.
  const sent = requestFiles(files, [question], question as never);
  expect(sent).toEqual([files[0]]);
  expect(files).toHaveLength(2);
});
