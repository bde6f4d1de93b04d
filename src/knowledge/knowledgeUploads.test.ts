/*
 * Runs the uploads of one knowledge base against a mocked service and reads the outcome from the
 * state of KnowledgeUploads, the messages in `told` and the calls made. An upload takes two calls,
 * uploadFile and then addFileToLibraryById, so a test can break either with a single rejection and
 * leave the rest to the defaults of beforeEach. Replacing by a folder reads the earlier file ids
 * before the uploads and removes those files after them.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { Failure } from '#api/failure.ts';
import { addFileToLibraryById, getLibraryById, removeFileFromLibraryById } from '#api/knowledge.ts';
import { uploadFile } from '#api/resources.ts';
import { isHiddenPath } from '#knowledge/directoryFiles.ts';
import { KnowledgeUploads } from '#knowledge/knowledgeUploads.svelte.ts';

vi.mock('#api/knowledge.ts');
vi.mock('#api/resources.ts');
vi.mock('#api/sessionToken.ts', () => ({ readSessionToken: () => 'token' }));

const file = (name: string, size = 1) => new File(['x'.repeat(size)], name);
/**
 * Holds just the fields these tests need; `never` lets it pass for whatever type a mock has to
 * return.
 */
const base = (...file_ids: string[]) => ({ id: 'k', data: { file_ids } }) as never;
let told: unknown[][];
const open = (maxSize?: number) =>
  new KnowledgeUploads({
    id: 'k',
    maxSize,
    onChange: () => {},
    tell: (...message) => void told.push(message),
  });

beforeEach(() => {
  // Drops counted calls and unused single answers of the test before. The defaults have to follow
  // it, or they would be dropped too.
  vi.resetAllMocks();
  told = [];
  // The stored id is the file's name, so a later call shows which file it was for.
  vi.mocked(uploadFile).mockImplementation(async (_, { name }) => ({ id: name }));
  vi.mocked(addFileToLibraryById).mockResolvedValue(base('a'));
  vi.mocked(getLibraryById).mockResolvedValue(base('old'));
  vi.mocked(removeFileFromLibraryById).mockResolvedValue(base());
});

test('a batch goes on past files that fail, and names them', async () => {
  vi.mocked(uploadFile).mockRejectedValueOnce('Offline');
  const uploads = open();
  // The empty file is refused for its size before uploadFile is called. With 'a' rejected, 3 - 2
  // leaves 1 done.
  await uploads.uploadKnowledgeFiles([file('a'), file('empty', 0), file('b')]);
  expect(uploads).toMatchObject({ failed: ['a', 'empty'], progress: null, rows: [] });
  expect(told).toEqual([['error', 'Uploaded {{done}} of {{total}} files.', { done: 1, total: 3 }]]);
});

test('a batch goes on where the connection was lost', async () => {
  // One object stands for the navigator and for the global event target, so an 'online' event sent
  // to it reaches those who listen through the global addEventListener.
  const page = Object.assign(new EventTarget(), { onLine: false });
  vi.stubGlobal('navigator', page);
  vi.stubGlobal('addEventListener', page.addEventListener.bind(page));
  vi.mocked(uploadFile).mockRejectedValueOnce(new Failure('Offline'));
  vi.mocked(addFileToLibraryById).mockRejectedValueOnce(new Failure('Offline'));
  const uploads = open();
  const batch = uploads.uploadKnowledgeFiles([file('a'), file('b')]);
  // Both outages hit the file 'a', first at uploadFile, then at addFileToLibraryById. The batch
  // has to stay at 0 of 2 until the event comes, and then repeat the call that failed.
  for (let outage = 0; outage < 2; outage++) {
    await new Promise(setImmediate);
    expect(uploads.progress).toEqual({ done: 0, total: 2 });
    // Faked only now, because the setImmediate above has to fire by itself. From here on, waits
    // after the event pass at once.
    vi.useFakeTimers();
    page.dispatchEvent(new Event('online'));
    await vi.runAllTimersAsync();
    vi.useRealTimers();
  }
  expect(await batch).toBe(true);
  vi.unstubAllGlobals();
});

test('a file may be as large as the limit', async () => {
  const uploads = open(1);
  // A limit of 1 gives 1 * 1024 * 1024 = 2 ** 20 bytes. Exactly that many pass, and one more is
  // refused.
  expect(await uploads.uploadKnowledgeFile(file('a', 2 ** 20))).toBe(true);
  expect(await uploads.uploadKnowledgeFile(file('b', 2 ** 20 + 1))).toBe(false);
  expect(told.at(-1)).toEqual(['error', expect.stringContaining('{{maxSize}}'), { maxSize: 1 }]);
});

test.each([
  ['none was chosen', null],
  ['the folder is empty', []],
])('a base keeps its files when %s', async (_, files) => {
  // With null it ends before the service is asked. An empty list gets as far as
  // uploadKnowledgeFiles, which answers false, so nothing is removed.
  await open().resetAndSyncDirectory(async () => files);
  expect(removeFileFromLibraryById).not.toHaveBeenCalled();
});

test('a folder takes the place of all files, but not while others come in', async () => {
  const uploads = open();
  // Keeps the first upload hanging, so `progress` is set while the folder is tried.
  const upload = Promise.withResolvers<{ id: string }>();
  vi.mocked(uploadFile).mockReturnValueOnce(upload.promise);
  const batch = uploads.uploadKnowledgeFiles([file('a'), file('b')]);
  const pick = vi.fn(async () => [file('new')]);
  await uploads.resetAndSyncDirectory(pick);
  expect(pick).not.toHaveBeenCalled();
  upload.resolve({ id: 'a' });
  await batch;

  await uploads.resetAndSyncDirectory(pick);
  expect(addFileToLibraryById).toHaveBeenLastCalledWith('token', 'k', 'new');
  expect(removeFileFromLibraryById).toHaveBeenCalledExactlyOnceWith('token', 'k', 'old');
});

test('the earlier files stay while something of the folder is missing, until the person lets them go', async () => {
  const uploads = open();
  vi.mocked(uploadFile).mockRejectedValueOnce('Offline');
  // 'b' arrives but 'a' doesn't, so the earlier ids are kept in `replaced` and their removal is
  // left to a later call of removeReplaced.
  await uploads.resetAndSyncDirectory(async () => [file('a'), file('b')]);
  expect(removeFileFromLibraryById).not.toHaveBeenCalled();
  expect(uploads).toMatchObject({ failed: ['a'], replaced: ['old'] });

  await uploads.removeReplaced();
  expect(removeFileFromLibraryById).toHaveBeenCalledExactlyOnceWith('token', 'k', 'old');
  expect(uploads.replaced).toEqual([]);
});

test.each([
  ['.git/config', true],
  ['docs/.DS_Store', true],
  ['docs/a.md', false],
])('%s is hidden: %s', (path, expected) => expect(isHiddenPath(path)).toBe(expected));
