/*
 * Follows an upload from the stored record through the status stream to its result, and checks
 * what goes along when a file's content is fetched. Each upload needs two answers from
 * `fakeService`: first the record, then the lines about its processing. The origin is fixed so
 * that the address check has something to compare with.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { NETWORK_PROBLEM_MESSAGE } from '#api/errorText.ts';
import { fakeService } from '#api/fakeService.ts';
import { getFileContentById, uploadFile } from '#api/resources.ts';

vi.mock('#api/origin.ts', () => ({
  API_ORIGIN: 'https://school.example',
  PLATFORM_API_BASE: 'https://school.example/tarnis/platform/v2',
}));
// Following an upload logs every status line; this keeps them out of the test output.
beforeEach(() => void vi.spyOn(console, 'debug').mockReturnValue());

const sheet = new File(['1 + 1'], 'sheet.txt');
const status = (...lines: string[]) => new Response(lines.join('\n'));

test('an upload ends once the service has read the file', async () => {
  // The blank line and `oops` are skipped. Each readable frame replaces `data`, so the last one,
  // with `content`, is what remains.
  const calls = fakeService(
    { id: 'f1', data: { status: 'pending' } },
    status('data: {"status":"reading"}', '', 'data: oops', 'data: {"content":"1 + 1"}'),
  );
  const record = await uploadFile('t1', sheet, { knowledge_id: 'k1' }, false);

  expect(record).toEqual({ id: 'f1', data: { content: '1 + 1' } });
  expect(calls.map(({ url }) => url)).toEqual([
    '/resources/?process=false',
    '/resources/f1/process/status?stream=true',
  ]);
  // Without this header `fetch` writes its own, with the boundary that separates the parts of the
  // form.
  expect(calls[0].headers).not.toHaveProperty('Content-Type');
  const form = calls[0].body as FormData;
  expect([...form.keys()]).toEqual(['file', 'metadata']);
  expect(form.get('metadata')).toBe('{"knowledge_id":"k1"}');
});

test.each([
  [
    'while it is read',
    status('data: {"error":"The file is empty"}', 'data: {}', 'data: [DONE]'),
    'The file is empty',
  ],
  ['before that', new Response('', { status: 503 }), NETWORK_PROBLEM_MESSAGE],
])('a file that fails %s fails the upload', async (_, answer, text) => {
  fakeService({ id: 'f1' }, answer);
  await expect(uploadFile('t1', sheet)).rejects.toThrow(text);
});

test('a file is stored once, though the line broke while it was read', async () => {
  // The stream errors at its first read, after the file itself has been stored.
  const broken = new Response(
    new ReadableStream({ pull: (stream) => stream.error(new TypeError('network error')) }),
  );
  const read = () => status('data: [DONE]');
  const calls = fakeService({ id: 'f1' }, broken, { id: 'f1' }, read(), { id: 'f2' }, read());
  await expect(uploadFile('t1', sheet)).rejects.toThrow(NETWORK_PROBLEM_MESSAGE);
  await uploadFile('t1', sheet);
  await uploadFile('t1', sheet);
  const names = calls
    .filter(({ method }) => method === 'POST')
    .map(({ headers }) => headers['Idempotency-Key']);
  // The failed upload keeps its key for the repetition; once that has succeeded, the same file
  // gets a new one.
  expect(names[1]).toBe(names[0]);
  expect(names[2]).not.toBe(names[1]);
});

test('only the id of a file takes the session along', async () => {
  const calls = fakeService(null, null);
  await getFileContentById('t1', 'f1');
  // Put into the address unencoded, this id leads to `/people/all/content`, which is no file, so
  // the session stays behind. The request itself encodes the id as one segment.
  await getFileContentById('t1', '../people/all');
  expect(calls).toMatchObject([
    { credentials: 'include', headers: { Authorization: 'Bearer t1' } },
    { credentials: 'omit', url: '/resources/..%2Fpeople%2Fall/content' },
  ]);
  expect(calls[1].headers).not.toHaveProperty('Authorization');
});
