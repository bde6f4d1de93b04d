/*
 * Drives `PhotoCapture.read` with uploading and recognition mocked, so each photo's outcome is set
 * by the order of the mocked answers. The tests follow what a run counts, which failures end it,
 * and what it leaves in `unread` for another run.
 */
import { expect, test, vi } from 'vitest';
import { Failure } from '#api/failure.ts';
import { uploadFile } from '#api/resources.ts';
import { extractWrongbookFromImage, getOrCreateDefaultWrongbook } from '#api/wrongbook.ts';
import { PhotoCapture } from '#wrongbook/capture/photoCapture.svelte.ts';

vi.mock('#api/resources.ts', () => ({ uploadFile: vi.fn() }));
vi.mock('#api/wrongbook.ts', () => ({
  extractWrongbookFromImage: vi.fn(),
  getOrCreateDefaultWrongbook: vi.fn(),
}));

const photo = (name: string) => new File(['x'], name, { type: 'image/jpeg' });

test('a photo that is read again, by another model perhaps, is in the wrongbook once', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.mocked(getOrCreateDefaultWrongbook).mockResolvedValue({ id: 'w1', name: 'Mistakes' });
  vi.mocked(uploadFile).mockResolvedValue({ id: 'f1' });
  // A `TypeError` is no `Failure`, so it ends the first run, but only after the upload's id has
  // been noted for the photo.
  vi.mocked(extractWrongbookFromImage)
    .mockRejectedValueOnce(new TypeError('Failed to fetch'))
    .mockResolvedValue({ count: 2 });
  const capture = new PhotoCapture();
  await capture.read([photo('paper.jpg')], 'one');
  // `unread` holds the same `File` object, and the noted id is found by that object, not by name.
  // A new `File` would be uploaded again.
  await capture.read(capture.unread, 'other');

  expect(uploadFile).toHaveBeenCalledOnce();
  expect(vi.mocked(extractWrongbookFromImage).mock.lastCall?.slice(0, 2)).toEqual(['w1', 'f1']);
  expect(capture.added).toBe(2);
});

test('a photo without mistakes holds up no other, a lost connection does', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.mocked(getOrCreateDefaultWrongbook).mockResolvedValue({ id: 'w1', name: 'Mistakes' });
  vi.mocked(uploadFile).mockResolvedValue({ id: 'f1' });
  // One answer for each photo in turn. Status 422 concerns the picture alone and the run goes on;
  // the last failure has no such status and ends it, so `last` is never asked about.
  vi.mocked(extractWrongbookFromImage)
    .mockResolvedValueOnce({ count: 2 })
    .mockRejectedValueOnce(new Failure('Nothing found', 422))
    .mockResolvedValueOnce({ count: 10, left_count: 4 })
    .mockRejectedValueOnce(new Failure('Offline'));
  const capture = new PhotoCapture();
  const photos = ['one', 'right', 'full', 'lost', 'last'].map(photo);
  await capture.read(photos, 'm1');

  // 2 from `one` and 10 from `full`.
  expect(capture.added).toBe(12);
  expect(capture.left).toBe(4);
  expect(capture.empty).toMatchObject([{ index: 2, why: 'Nothing found' }]);
  expect(capture.isDone).toBe(false);
  // After `full` the list was the two photos still to come, then the one that holds more, then the
  // empty one. `lost` failed before the list was renewed, so it is still in front.
  expect(capture.unread.map(({ name }) => name)).toEqual(['lost', 'last', 'full', 'right']);
});
