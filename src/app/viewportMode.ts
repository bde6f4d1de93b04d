import { on } from 'svelte/events';
import { isNativeShell } from '#app/native/platform.ts';
import { mobile } from '#app/stores.ts';

const PHONE_BELOW = 768;
/** A window dragged along the border between phone and desktop doesn't flicker. */
const DESKTOP_FROM = PHONE_BELOW + 24;

/** Whether a window of that width has the phone's layout, given the layout it had. */
export function isMobileWidth(width: number, before: boolean | null): boolean {
  return width < (before ? DESKTOP_FROM : PHONE_BELOW);
}

function isInstalled() {
  const shown = (mode: string) => window.matchMedia(`(display-mode: ${mode})`).matches;
  const { standalone } = navigator as { standalone?: boolean };
  return !isNativeShell() && (shown('standalone') || shown('fullscreen') || Boolean(standalone));
}

/** Keeps the layout mode, as a store and as classes of the page, in step with the window. */
export function watchLayoutMode(): () => void {
  const { classList } = document.documentElement;
  let isMobile: boolean | null = null;

  function update() {
    isMobile = isMobileWidth(window.innerWidth, isMobile);
    mobile.set(isMobile);
    classList.toggle('tn-mobile-mode', isMobile);
    classList.toggle('wx-mobile-mode', isMobile);
    classList.toggle('tn-desktop-mode', !isMobile);
    classList.toggle('tn-standalone-pwa', isInstalled());
  }
  update();
  const stop = on(window, 'resize', update);
  return () => {
    stop();
    classList.remove('tn-mobile-mode', 'wx-mobile-mode', 'tn-desktop-mode');
  };
}
