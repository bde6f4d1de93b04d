import { expect, test, vi } from 'vitest';
import { uploadFile } from '#api/resources.ts';
import { extractWrongbookFromImage, getOrCreateDefaultWrongbook } from '#api/wrongbook.ts';
import { PhotoCapture } from '#wrongbook/capture/photoCapture.svelte.ts';

vi.mock('#api/resources.ts', () => ({ uploadFile: vi.fn() }));
vi.mock('#api/wrongbook.ts', () => ({
  extractWrongbookFromImage: vi.fn(),
  getOrCreateDefaultWrongbook: vi.fn(),
}));

test('a photo that is read again, by another model perhaps, is in the wrongbook once', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.mocked(getOrCreateDefaultWrongbook).mockResolvedValue({ id: 'w1', name: 'Mistakes' });
  vi.mocked(uploadFile).mockResolvedValue({ id: 'f1' });
  vi.mocked(extractWrongbookFromImage)
    .mockRejectedValueOnce(new TypeError('Failed to fetch'))
    .mockResolvedValue({ count: 2 });
  const capture = new PhotoCapture();
  await capture.read([new File(['x'], 'paper.jpg', { type: 'image/jpeg' })], 'one');
  await capture.read(capture.unread, 'other');

  expect(uploadFile).toHaveBeenCalledOnce();
  expect(vi.mocked(extractWrongbookFromImage).mock.lastCall?.slice(0, 2)).toEqual(['w1', 'f1']);
  expect(capture.added).toBe(2);
});
