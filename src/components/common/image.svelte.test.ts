/*
 * Follows a picture through a real browser: opened large, saved, closed again, failing to download
 * and being removed. How a content type becomes a file ending is tested apart, as a plain
 * function. `saveAs` is spied on and keeps its own behaviour unless a test replaces it.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-svelte';
import { saveAs } from '#app/native/files.ts';
import Pictures from '#components/common/fixtures/Pictures.svelte';
import { imageEnding } from '#components/common/pictures/downloadPicture.ts';

vi.mock('#app/native/files.ts', { spy: true });

const PIXEL = 'data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==';

// Parameters after the semicolon, capitals and the `+xml` suffix must not reach the file name; an
// empty type falls back to `png`.
test.each([
  ['image/jpeg; charset=x', 'jpg'],
  ['image/SVG+xml', 'svg'],
  ['image/webp', 'webp'],
  ['image/x-portable-anymap', 'x-portable-anymap'],
  ['', 'png'],
])('a picture of type "%s" is saved as .%s', (type, ending) => {
  expect(imageEnding(type)).toBe(ending);
});

test('opens large, is saved under plain words, and gives the focus back', async () => {
  // Replaced so that the download ends without a file being handed to the browser.
  vi.mocked(saveAs).mockResolvedValue();
  const screen = await render(Pictures, { src: PIXEL });
  await screen.getByRole('button', { name: 'Show image preview' }).click();
  await expect.element(screen.getByRole('dialog', { name: 'Preview: Diagram' })).toBeVisible();
  await screen.getByRole('button', { name: 'Download image' }).click();
  await vi.waitFor(() =>
    expect(saveAs).toHaveBeenCalledWith(expect.any(Blob), 'generated_image.gif'),
  );

  await userEvent.keyboard('{Escape}');
  await expect.element(screen.getByRole('dialog')).not.toBeInTheDocument();
  // Polled, because the focus may come back a moment after the dialog has left the page.
  await expect
    .poll(() => document.activeElement?.getAttribute('aria-label'))
    .toBe('Show image preview');
});

test('a download that fails says so', async () => {
  // No object is registered under this address, so reading the picture fails.
  const screen = await render(Pictures, { src: 'blob:gone' });
  await screen.getByRole('button', { name: 'Show image preview' }).click();
  await screen.getByRole('button', { name: 'Download image' }).click();
  await expect.element(screen.getByText('The image could not be downloaded.')).toBeVisible();
});

test('removing a picture does not open it', async () => {
  const onDismiss = vi.fn();
  const screen = await render(Pictures, { src: PIXEL, onDismiss });
  await screen.getByRole('button', { name: 'Remove image' }).click();
  expect(onDismiss).toHaveBeenCalledOnce();
  await expect.element(screen.getByRole('dialog')).not.toBeInTheDocument();
});
