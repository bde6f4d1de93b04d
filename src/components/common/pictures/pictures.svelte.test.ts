/*
 * Checks the picture code in a real browser, since it rests on canvases, image decoding and key
 * presses. Tests of the editor mount Preparation, start a file and keep its promise, answer the
 * editor by click or key, and await the promise last. The others call the drawing, loading and
 * filter functions directly and compare sizes or pixels.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-svelte';
import { lookAt, makePhoto, markAsPhoto } from '#components/common/fixtures/photo.ts';
import Preparation from '#components/common/fixtures/Preparation.svelte';
import { CROP_FILTERS, filterPixels } from '#components/common/pictures/cropFilters.ts';
import { drawn, encoded } from '#components/common/pictures/drawing.ts';
import { loadUprightImage } from '#components/common/pictures/uprightImage.ts';

const UPRIGHT = { width: 40, height: 60, top: 'red', bottom: 'blue' };

test('a photo taken upright is upright in the editor and in its export', async () => {
  const screen = await render(Preparation);
  // The promise is kept and not awaited here: it settles only after the editor is answered, so
  // awaiting it before the click would hang.
  const prepared = screen.component.prepareFile(await makePhoto('photo.jpg'));
  await expect.element(screen.getByText('40 × 60')).toBeVisible();
  await screen.getByText('Done').click();
  expect(await lookAt(await prepared)).toEqual(UPRIGHT);
});

test('pictures are edited one after the other, and a late export is dropped', async () => {
  const screen = await render(Preparation);
  const first = screen.component.prepareFile(await makePhoto('first.jpg'));
  // This one shows as 60 × 40 and the first as 40 × 60, so the size on screen tells which of the
  // two is in the editor.
  const second = screen.component.cropFile(await makePhoto('second.jpg', 1));
  await expect.element(screen.getByText('40 × 60')).toBeVisible();
  const done = screen.getByText('Done').element() as HTMLElement;
  const cancel = screen.getByText('Cancel').element() as HTMLElement;
  // Both buttons were looked up beforehand so that no await stands between the clicks. Cancel thus
  // arrives before any asynchronous export begun by Done can finish.
  done.click();
  cancel.click();

  expect(await lookAt(await first)).toEqual(UPRIGHT);
  // The second picture has to come up and stay, whatever the first one's export still does.
  await expect.element(screen.getByText('60 × 40')).toBeVisible();
  await userEvent.keyboard('{Escape}');
  expect(await second).toBeNull();
});

test('a picture that is none is named, and keeps no other back', async () => {
  const screen = await render(Preparation);
  const none = new File(['?'], 'broken.jpg', { type: 'image/jpeg' });
  // The expectation is attached at once, so the rejection already has a handler while the next
  // photo is being made.
  const refusal = expect(screen.component.prepareFile(none)).rejects.toContain('broken.jpg');
  // Queued behind the file that fails: PicturePreparation chains on a caught copy of each run, so
  // a rejection reaches its own caller only.
  const next = screen.component.prepareFile(await makePhoto('next.jpg'));
  await refusal;
  await screen.getByText('Done').click();
  expect(await lookAt(await next)).toEqual(UPRIGHT);
});

test.each([
  ['drawing.webp', [255, 255, 255, 255]],
  ['drawing.png', [0, 0, 0, 0]],
])('what is see-through in %s never turns black', async (name, colour) => {
  // Nothing is painted, so every pixel is see-through. The name decides the outcome: opaque white
  // for .webp, alpha still 0 for .png.
  const { blob } = await encoded(
    drawn(8, 8, () => {}),
    name,
  );
  const picture = await createImageBitmap(blob);
  const canvas = drawn(8, 8, (context) => context.drawImage(picture, 0, 0));
  expect([...canvas.getContext('2d')!.getImageData(4, 4, 1, 1).data]).toEqual(colour);
});

test('a photo with more pixels than an iPhone draws is no empty picture there', async () => {
  const photo = await createImageBitmap(await makePhoto('small.jpg', 1));
  // 6000 × 4000 is 24,000,000 pixels, above the 16,777,216 that are drawn at most. The scale of
  // about 0.836 gives sides of 5016 and 3344, rounded down, which is 16,773,504.
  const large = drawn(6000, 4000, (context) => context.drawImage(photo, 0, 0, 6000, 4000));
  const jpeg = await new Promise<Blob | null>((resolve) => large.toBlob(resolve, 'image/jpeg'));
  const { width, height } = await loadUprightImage(markAsPhoto(jpeg!, 'large.jpg'));
  expect(width * height).toBeLessThanOrEqual(4096 * 4096);
  // Drawn 6 to 4 but expected 4 to 6, because the mark has the photo turned. Rounding down moves
  // the ratio by less than the tolerance.
  expect(width / height).toBeCloseTo(4 / 6, 3);
});

test('a crop can be turned, squared, undone and moved by keyboard', async () => {
  const screen = await render(Preparation);
  const prepared = screen.component.prepareFile(await makePhoto('photo.png'));
  await expect.element(screen.getByText('40 × 60')).toBeVisible();
  await screen.getByText('1:1').click();
  await expect.element(screen.getByText('40 × 40')).toBeVisible();
  await screen.getByRole('button', { name: 'Rotate clockwise 90°' }).click();
  // Undo takes back the last step alone, the turn; the square crop stays, as the 40 × 40 result
  // shows.
  await userEvent.keyboard('{Control>}z{/Control}');
  // The click left the focus on a button, so the crop area needs it before the arrow keys can move
  // the crop.
  (screen.getByRole('application').element() as HTMLElement).focus();
  await userEvent.keyboard('{Shift>}{ArrowDown}{ArrowDown}{/Shift}');
  await screen.getByText('Done').click();
  const file = await prepared;
  expect(file.type).toBe('image/png');
  expect(await lookAt(file)).toMatchObject({ width: 40, height: 40, bottom: 'blue' });
});

test.each(CROP_FILTERS.filter(({ key }) => key !== 'original'))(
  'without help of the browser $key looks the same',
  ({ value }) => {
    const colours = ['#c33', '#3c3', '#33c', '#888', '#fc0', '#123'];
    const paint = (context: CanvasRenderingContext2D) =>
      colours.forEach((colour, x) => {
        context.fillStyle = colour;
        context.fillRect(x, 0, 1, 1);
      });
    const read = (canvas: HTMLCanvasElement) =>
      canvas.getContext('2d')!.getImageData(0, 0, colours.length, 1);
    const plain = drawn(colours.length, 1, paint);
    const expected = drawn(colours.length, 1, (context) => {
      // A canvas filter affects only what is drawn after it is set, so it comes before drawImage.
      context.filter = value;
      context.drawImage(plain, 0, 0);
    });
    const pixels = read(plain);
    // Changes the pixels in place; they are a copy, so the plain canvas stays as it was.
    filterPixels(pixels, value);
    // The result of map is clamped to 0 to 255 as well, so without Math.abs a negative distance
    // would count as 0.
    const distances = read(expected).data.map((part, at) => Math.abs(part - pixels.data[at]));
    expect(Math.max(...distances)).toBeLessThanOrEqual(3);
  },
);
