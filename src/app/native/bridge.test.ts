/*
 * Checks which way openNativeUrl sends each kind of address inside the shell, and that refused
 * ones reach neither the page nor a plugin. The scripted shell records plugin calls, and the
 * stubbed window hands in-app addresses to `opened`.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { openNativeUrl } from '#app/native/bridge.ts';
import { scriptShell } from '#app/native/scriptedShell.ts';

const opened = vi.fn();

beforeEach(() => {
  opened.mockClear();
  const page = Object.assign(new EventTarget(), { addEventListener() {} });
  page.dispatchEvent = (event) => opened((event as CustomEvent).detail.url);
  vi.stubGlobal('window', page);
  // Relative addresses resolve against this one, and its origin is one that counts as the app's
  // own.
  vi.stubGlobal('location', new URL('https://localhost/dialogue/1'));
});

test.each([
  ['/dialogue/abc?x=1', 'in the app', {}],
  ['https://localhost/exam', 'in the app', {}],
  ['https://localhost/exam', 'InAppBrowser.openInSystemBrowser', { external: true }],
  ['https://evil.example/exam', 'InAppBrowser.openInWebView', {}],
  ['/tarnis/platform/v2/resources/f1/content', 'InAppBrowser.openInWebView', {}],
  ['mailto:a@school.example', 'AppLauncher.openUrl', {}],
  ['javascript:alert(1)', 'refused', {}],
  ['data:text/html,x', 'refused', { external: true }],
])('%s opens: %s', async (url, way, options) => {
  const shell = scriptShell({
    InAppBrowser: { openInSystemBrowser: undefined, openInWebView: undefined },
    AppLauncher: { openUrl: { completed: true } },
  });
  expect(await openNativeUrl(url, options)).toBe(way !== 'refused');
  expect(opened).toHaveBeenCalledTimes(way === 'in the app' ? 1 : 0);
  // Only the plugin's name and method are compared, so an extra call would fail the row as well.
  expect(shell.calls.map(([call]) => call)).toEqual(way.includes('.') ? [way] : []);
});
