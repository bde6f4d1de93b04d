import { beforeEach, expect, test, vi } from 'vitest';
import { openRemoteFileNatively, safeFileName } from '#app/native/files.ts';

const URI = 'file:///cache/notes.pdf';
const FILE = 'https://tarnis.example/resources/f1/content/';

const downloadFile = vi.fn(async () => ({ uri: URI }));
const open = vi.fn();
const previewMedia = vi.fn();
const share = vi.fn();

beforeEach(() => {
  vi.resetAllMocks();
  downloadFile.mockResolvedValue({ uri: URI });
  const plugins = {
    FileTransfer: { downloadFile },
    FileViewer: { open, previewMedia },
    Share: { share },
  };
  vi.stubGlobal('window', globalThis);
  vi.stubGlobal('location', new URL('https://tarnis.example/'));
  vi.stubGlobal('TarnisShell', { platform: 'android', plugins });
});

test.each([
  ['作业 1/2.pdf', 'downloads/作业 1-2.pdf'],
  ['', 'downloads/content'],
])('a phone opens its own copy of "%s"', async (name, path) => {
  const headers = { Authorization: 'Bearer t' };
  expect(await openRemoteFileNatively(FILE, name, { headers })).toBe(true);
  expect(downloadFile).toHaveBeenCalledWith(expect.objectContaining({ url: FILE, path, headers }));
  expect(open).toHaveBeenCalledWith({ path: URI });
});

test('a file gets a name of its own, which keeps its ending however long it is', () => {
  expect([' ', '..'].map((name) => safeFileName(name, 7))).toEqual(
    Array(2).fill('tarnis-export-7'),
  );
  const name = safeFileName(`${'作业'.repeat(100)}.docx`);
  expect(name).toHaveLength(160);
  expect(name).toMatch(/[作业]\.docx$/);
});

test('a file that no app can show is offered to others, unless the caller has a better idea', async () => {
  previewMedia.mockRejectedValue(new Error('No viewer'));
  const media = { previewMedia: true };
  expect(await openRemoteFileNatively(FILE, 'a.opus', media)).toBe(true);
  share.mockRejectedValue(new Error('Dismissed'));
  expect(await openRemoteFileNatively(FILE, 'a.opus', media)).toBe(false);
  const opening = openRemoteFileNatively(FILE, 'a.opus', { ...media, shareOnFailure: false });
  await expect(opening).rejects.toThrow('No viewer');
});
