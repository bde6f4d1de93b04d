/*
 * Checks the three decisions about an embedded page without a browser frame: whether its source is
 * an address, which sandbox flags it gets, and what its messages are answered with.
 */
import { expect, test } from 'vitest';
import {
  answerEmbed,
  embedAddress,
  sandboxFlags,
  type EmbedRights,
} from '#chat/disclosures/embedProtocol.ts';

const none: EmbedRights = {
  allowScripts: false,
  allowForms: false,
  allowSameOrigin: false,
  allowPopups: false,
  allowDownloads: false,
};

// An address without a scheme takes that of the origin. Backslashes are refused beforehand, as the
// URL parser would read them as slashes.
test.each([
  ['/files/1', '/files/1'],
  ['//example.com/a', 'https://example.com/a'],
  ['HTTPS://Example.com', 'https://example.com/'],
  ['javascript:alert(1)', null],
  ['https:\\\\example.com', null],
  ['<p>text</p>', null],
])('%s loads %s', (source, address) =>
  expect(embedAddress(source, 'https://tarnis.test')).toBe(address),
);

test('never run scripts with the rights of our origin', () => {
  const wanted = { ...none, allowSameOrigin: true };
  expect(sandboxFlags(wanted, true)).toBe('allow-same-origin');
  expect(sandboxFlags(wanted, false)).toBe('');
  // Where both rights are wanted, scripts win and the origin is dropped.
  expect(sandboxFlags({ ...wanted, allowScripts: true }, true)).toBe('allow-scripts');
});

// A negative height is raised to 0, while a height given as text is ignored.
test.each([
  [{ type: 'iframe:height', height: -5 }, { height: 0 }],
  [{ type: 'iframe:height', height: '900' }, null],
  [{ type: 'pong' }, { reply: { type: 'pong:ack' } }],
  [{ type: 'payload' }, { reply: { type: 'payload', requestId: null, payload: 1 } }],
  ['payload', null],
])('%j is answered with %j', (message, answer) =>
  expect(answerEmbed(message, { value: 1 })).toEqual(answer),
);
