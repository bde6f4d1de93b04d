/*
 * Lets two owners hold the screen awake at once and records the calls that reach the plugin.
 */
import { expect, test, vi } from 'vitest';
import { scriptShell } from '#app/native/scriptedShell.ts';
import { acquireNativeKeepAwake, releaseNativeKeepAwake } from '#app/native/keepAwake.ts';

test('the screen sleeps only when nobody needs it any more', async () => {
  const calls: string[] = [];
  const service = {
    isSupported: async () => ({ isSupported: true }),
    keepAwake: async () => void calls.push('awake'),
    allowSleep: async () => void calls.push('sleep'),
  };
  vi.stubGlobal('window', {});
  scriptShell({ KeepAwake: service });

  const [exam, reading] = [{}, {}];
  // The second change finds the screen already awake, so "awake" is recorded once.
  await Promise.all([acquireNativeKeepAwake(exam), acquireNativeKeepAwake(reading)]);
  await releaseNativeKeepAwake(exam);
  expect(calls).toEqual(['awake']);
  await releaseNativeKeepAwake(reading);
  expect(calls).toEqual(['awake', 'sleep']);

  // The last release left nothing applied, so this request has to ask the plugin again.
  service.isSupported = async () => ({ isSupported: false });
  expect(await acquireNativeKeepAwake(exam)).toBe(false);
});
