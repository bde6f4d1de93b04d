/*
 * Presses a file chip in a real browser and checks the dialog behind it: the text, the preview,
 * failures and the files of a knowledge base. `open` replaces both sources, the record through
 * getFileById and the bytes through the global fetch, so that a test decides what each one gives.
 * The replaced fetch outlasts the call, which matters to a test that needs the real one
 * afterwards.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-svelte';
import { getLibraryById } from '#api/knowledge.ts';
import { getFileById } from '#api/resources.ts';
import FileItem from '#composer/FileItem.svelte';

vi.mock('#api/resources.ts', { spy: true });
vi.mock('#api/knowledge.ts', { spy: true });

// mockReset returns the mock, and Vitest would run a returned function as cleanup; void prevents
// that.
beforeEach(() => void vi.mocked(getFileById).mockReset());

const chip = (name: string) => page.getByRole('button', { name: `${name} File` });

/** Presses the chip of an uploaded file with this text in it. */
async function open(name: string, content = '', body: BodyInit = '') {
  vi.mocked(getFileById).mockResolvedValue({ id: 'f1', data: { content } });
  // A body can be read only once, so each call gets a fresh Response.
  const readBytes = vi.fn(async () => new Response(body));
  vi.stubGlobal('fetch', readBytes);
  await render(FileItem, { item: { type: 'file', id: 'f1', name } });
  await chip(name).click();
  return readBytes;
}

test('a file shows its text, then itself, and gives the focus back to its chip', async () => {
  const readBytes = await open('成绩.csv', '姓名,分数\n李子墨,84', '姓名,分数\n李子墨,84');
  await expect.element(page.getByText('2 extracted lines')).toBeVisible();
  // The text comes from the record; the bytes are left alone until the preview is wanted.
  expect(readBytes).not.toHaveBeenCalled();

  await page.getByRole('tab', { name: 'Content' }).click();
  await userEvent.keyboard('{ArrowRight}');
  await expect.element(page.getByRole('tab', { name: 'Preview' })).toHaveFocus();
  await expect.element(page.getByRole('cell', { name: '84' })).toBeVisible();
  // The header line counts too: 姓名,分数 and 李子墨,84 make 2.
  await expect.element(page.getByText('2 Rows')).toBeVisible();

  await userEvent.keyboard('{Escape}');
  await expect.element(chip('成绩.csv')).toHaveFocus();
});

test('a web page that calls itself a PDF stays a document', async () => {
  // Response takes its content type from the Blob, so these bytes arrive as text/html despite the
  // name.
  const script = new Blob(['<script>parent.invaded = true</script>'], { type: 'text/html' });
  await open('notes.pdf', '', script);
  await page.getByRole('tab', { name: 'Preview' }).click();
  const frame = page.getByTitle('notes.pdf', { exact: true });
  await expect.element(frame).toBeInTheDocument();
  // The address in the frame needs the real fetch; the replaced one would answer with the HTML
  // again.
  vi.unstubAllGlobals();
  const shown = await fetch((frame.element() as HTMLIFrameElement).src);
  expect(shown.headers.get('content-type')).toBe('application/pdf');
});

test('what cannot be shown says so, and can be asked for again', async () => {
  await open('torn.xlsx', '', 'PK\x03\x04 torn');
  await page.getByRole('tab', { name: 'Preview' }).click();
  await expect.element(page.getByText(/^Failed to load Excel\/CSV file/)).toBeVisible();
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();

  // Goes before the lasting answer that `open` has set: this read fails, and Retry gets the empty
  // content.
  vi.mocked(getFileById).mockRejectedValueOnce('Not found');
  await chip('torn.xlsx').click();
  await page.getByRole('button', { name: 'Retry' }).click();
  await expect.element(page.getByText('No content')).toBeVisible();
});

test('a knowledge base names its files', async () => {
  vi.mocked(getLibraryById).mockResolvedValue({
    files: [{ id: 'f', meta: { name: '浮力.md' } }],
  } as never);
  const item = { type: 'collection', id: 'k1', name: '物理', created_at: 1797967093 };
  await render(FileItem, { item, modal: true });
  await page.getByRole('button', { name: '物理 Knowledge base' }).click();
  await expect.element(page.getByText('浮力.md')).toBeVisible();
});
