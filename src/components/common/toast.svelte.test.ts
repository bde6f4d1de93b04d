/*
 * Checks toasts on the page through ToastHost, and in the mobile shell through a scripted one that
 * records its calls. The page tests share the module's three message lines.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-svelte';
import { NETWORK_PROBLEM_MESSAGE } from '#api/errorText.ts';
import { scriptShell } from '#app/native/scriptedShell.ts';
import { toast } from '#components/common/toast.ts';
import ToastHost from '#components/common/ToastHost.svelte';
import { switchLocale } from '#locales/i18n.ts';

afterEach(() => vi.unstubAllGlobals());

test('messages wait for the page, and failures speak its language', async () => {
  await switchLocale('en-US');
  // Sent before any host is mounted: the message has to wait, and its key is translated when it is
  // sent.
  toast.error(NETWORK_PROBLEM_MESSAGE);
  const screen = await render(ToastHost);
  await expect.element(screen.getByText(/your network/i)).toBeVisible();
});

test('many messages at once are a few lines, and none pushes out a button', async () => {
  const screen = await render(ToastHost);
  toast.success('Archived', { action: { label: 'Bring back', onClick() {} } });
  for (let file = 1; file <= 100; file++) toast.error(`File ${file} is too large`);
  // The errors leave 98, 99 and 100 on the three lines. The first of these takes the line of 98,
  // and the repeats find that same line, so 100 stays.
  for (let time = 1; time <= 10; time++) toast.info('Twice is once');

  await expect.element(screen.getByText('Twice is once')).toBeVisible();
  await expect.element(screen.getByRole('button', { name: 'Bring back' })).toBeVisible();
  await expect.element(screen.getByText('File 100 is too large')).toBeVisible();
  // Three shared lines and the toast with a button, which takes none of them, make four.
  expect(screen.getByRole('listitem').elements().length).toBeLessThan(6);
});

test.each([
  ['error', 'long', 1],
  ['info', 'short', 0],
] as const)('the mobile shell shows %s for a %s time', async (kind, duration, haptics) => {
  const shell = scriptShell({ Toast: { show: undefined }, Haptics: { notification: undefined } });
  // Haptics are switched on for both rows, so a missing one for info comes from its kind.
  localStorage.setItem('tn.settings', '{"hapticFeedback":true}');
  toast[kind]('Text');
  await expect
    .poll(() => shell.calls)
    .toContainEqual(['Toast.show', { text: 'Text', duration, position: 'bottom' }]);
  await expect
    .poll(() => shell.calls.filter(([call]) => call === 'Haptics.notification'))
    .toHaveLength(haptics);
  localStorage.removeItem('tn.settings');
  // Back to the web, so that later tests do not run as if in the shell.
  scriptShell({}, 'web');
});
