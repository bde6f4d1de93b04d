/*
 * Follows copyToClipboard through its branches: formatted, plain, by selection and through the
 * mobile shell. Each test blocks or scripts one way and checks the boolean result together with
 * what was handed over.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { scriptShell } from '#app/native/scriptedShell.ts';
import { copyToClipboard } from '#components/common/clipboard.ts';

// The spies sit on the page's own navigator and document, so one left behind would change the next
// test.
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

test('a formatted copy carries safe HTML beside the text', async () => {
  const write = vi.spyOn(navigator.clipboard, 'write').mockResolvedValue();
  expect(await copyToClipboard('**1** <script>x()</script>', null, true)).toBe(true);
  // Both types are read back from the item itself; the HTML was given to it as a promise, which
  // getType waits for.
  const [item] = write.mock.calls[0][0];
  const html = await (await item.getType('text/html')).text();
  expect(html).toContain('<strong>1</strong>');
  expect(html).not.toContain('script');
  expect(await (await item.getType('text/plain')).text()).toContain('**1**');
});

test('a refused formatted copy falls back to the plain text', async () => {
  vi.spyOn(navigator.clipboard, 'write').mockRejectedValue(new Error('Refused'));
  const writeText = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
  // The given HTML skips the markdown. The refused write is caught and counts as false, which
  // leads on to writeText.
  expect(await copyToClipboard('x', '<b>x</b>', true)).toBe(true);
  expect(writeText).toHaveBeenCalledWith('x');
  writeText.mockRejectedValue(new Error('Refused'));
  expect(await copyToClipboard('x')).toBe(false);
});

test('without a clipboard the browser copies a selection', async () => {
  vi.spyOn(navigator, 'clipboard', 'get').mockReturnValue(undefined as never);
  let copied = '';
  vi.spyOn(document, 'execCommand').mockImplementation(() => {
    // Read while the command runs, because the textarea is removed right after it.
    copied = (document.activeElement as HTMLTextAreaElement).value;
    return true;
  });
  expect(await copyToClipboard('two\nlines')).toBe(true);
  expect(copied).toBe('two\nlines');
  expect(document.querySelector('textarea')).toBeNull();
});

test('the mobile shell has its own clipboard', async () => {
  const shell = scriptShell({ Clipboard: { write: undefined } });
  const writeText = vi.spyOn(navigator.clipboard, 'writeText');
  expect(await copyToClipboard('x')).toBe(true);
  expect(shell.calls).toEqual([['Clipboard.write', { string: 'x', label: 'Tarnis' }]]);
  expect(writeText).not.toHaveBeenCalled();
});
