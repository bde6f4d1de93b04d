/*
 * Opens remote files on a scripted phone whose download, viewer and share calls are mocks, and
 * checks how file names are made. The address that the download was given must be the one the
 * viewer gets, and a viewer that fails leads on to the share sheet. The tests share the mocks, so
 * a rejection set in one is reset before the next.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { openRemoteFileNatively, safeFileName } from '#app/native/files.ts';
import { scriptShell } from '#app/native/scriptedShell.ts';

/**
 * The trailing slash leaves an empty last segment, so an unnamed file is called "content".
 */
const FILE = 'https://tarnis.example/resources/f1/content/';

const downloadFile = vi.fn();
const openDocumentFromLocalPath = vi.fn();
const previewMediaContentFromLocalPath = vi.fn();
const share = vi.fn();

beforeEach(() => {
  vi.resetAllMocks();
  vi.stubGlobal('window', globalThis);
  vi.stubGlobal('location', new URL('https://tarnis.example/'));
  scriptShell({
    Filesystem: { mkdir: undefined, getUri: ({ path }) => ({ uri: `file:///cache/${path}` }) },
    FileTransfer: { downloadFile },
    FileViewer: { openDocumentFromLocalPath, previewMediaContentFromLocalPath },
    Share: { canShare: { value: true }, share },
  });
});

test.each([
  ['作业 1/2.pdf', 'file:///cache/downloads/作业 1-2.pdf'],
  ['', 'file:///cache/downloads/content'],
])('a phone opens its own copy of "%s"', async (name, path) => {
  const headers = { Authorization: 'Bearer t' };
  expect(await openRemoteFileNatively(FILE, name, { headers })).toBe(true);
  expect(downloadFile).toHaveBeenCalledWith(expect.objectContaining({ url: FILE, path, headers }));
  expect(openDocumentFromLocalPath).toHaveBeenCalledWith({ path });
});

test('a file gets a name of its own, which keeps its ending however long it is', () => {
  expect([' ', '..'].map((name) => safeFileName(name, 7))).toEqual(
    Array(2).fill('tarnis-export-7'),
  );
  // Of 160 characters ".docx" takes 5, which leaves 155: 77 pairs and one "a". The next name is
  // short enough but has 305 bytes; the 235 left beside the ending hold 78 three-byte characters,
  // or 39 pairs.
  expect(safeFileName(`${'ab'.repeat(100)}.docx`)).toBe(`${'ab'.repeat(77)}a.docx`);
  // Phones count bytes.
  expect(safeFileName(`${'作业'.repeat(50)}.docx`)).toBe(`${'作业'.repeat(39)}.docx`);
});

test('a file that no app can show is offered to others, unless the caller has a better idea', async () => {
  previewMediaContentFromLocalPath.mockRejectedValue(new Error('No viewer'));
  const media = { previewMedia: true };
  expect(await openRemoteFileNatively(FILE, 'a.opus', media)).toBe(true);
  share.mockRejectedValue(new Error('Dismissed'));
  expect(await openRemoteFileNatively(FILE, 'a.opus', media)).toBe(false);
  // Without sharing, the viewer's own error reaches the caller.
  const opening = openRemoteFileNatively(FILE, 'a.opus', { ...media, shareOnFailure: false });
  await expect(opening).rejects.toThrow('No viewer');
});
