/*
 * Gives the theme-color tag and, in a mobile native shell, the phone's bars the colour of the
 * current theme. The exported function repeats this whenever the theme turns, and hands the stops
 * of its two listeners to `keep`, so the caller ends them. On iOS it then passes on the height of
 * the status bar, unless that is zero.
 */
import { on } from 'svelte/events';
import { isDark } from '#app/native/bridge.ts';
import { getNativePlatform, isMobileNativeShell } from '#app/native/platform.ts';
import { setStatusBarHeight } from '#app/native/safeArea.ts';
import { localStore } from '#base/browserStorage.ts';

const COLOURS = { dark: '#111112', light: '#f8faf9' };

/** The phone's own bars take the colour of the page, and their signs stay readable on it. */
async function syncNativeSystemBars() {
  const color = COLOURS[isDark() ? 'dark' : 'light'];
  document.querySelector('meta[name="theme-color"]')?.setAttribute('content', color);
  if (!isMobileNativeShell()) return;
  const { StatusBar, Style } = await import('@capacitor/status-bar');
  const { SystemBars, SystemBarsStyle } = await import('@capacitor/core');
  // A call that is rejected neither holds back the others nor fails the caller.
  await Promise.allSettled([
    StatusBar.setStyle({ style: isDark() ? Style.Dark : Style.Light }),
    StatusBar.setBackgroundColor({ color }),
    SystemBars.setStyle({ style: isDark() ? SystemBarsStyle.Dark : SystemBarsStyle.Light }),
    SystemBars.show({ animation: 'NONE' }),
  ]);
}

export async function followSystemBars(keep: (stop: () => void) => void) {
  let wasDark = isDark();
  const theme = new MutationObserver(() => {
    // Any change of the root's classes arrives here, but only a turn between dark and light
    // repaints.
    if (isDark() === wasDark) return;
    wasDark = isDark();
    void syncNativeSystemBars();
  });
  theme.observe(document.documentElement, { attributeFilter: ['class'] });
  keep(() => theme.disconnect());
  const device = window.matchMedia('(prefers-color-scheme: dark)');
  const followsDevice = () => (localStore.read('tn.theme') ?? 'system') === 'system';
  keep(on(device, 'change', () => followsDevice() && void syncNativeSystemBars()));
  await syncNativeSystemBars();

  if (getNativePlatform() !== 'ios') return;
  const { StatusBar } = await import('@capacitor/status-bar');
  const { height } = await StatusBar.getInfo();
  if (height) setStatusBarHeight(height);
}
