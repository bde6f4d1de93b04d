/*
 * Turns a stored text scale into a number the page can use and hands it to the styles, and in the
 * phone's shell to the bridge as well.
 */
import { isNativeShell } from '#app/native/platform.ts';

/** 1 to 1.5; whatever is no number counts as 1. */
export function clampTextScale(value: unknown): number {
  // "2" becomes 2 and is cut to 1.5; "abc" becomes NaN and ends as 1.
  const scale = typeof value === 'string' && value.trim() ? Number(value) : value;
  return typeof scale === 'number' && Number.isFinite(scale)
    ? Math.min(1.5, Math.max(1, scale))
    : 1;
}

export function applyTextScale(scale: unknown) {
  document.documentElement.style.setProperty('--app-text-scale', String(clampTextScale(scale)));
  if (!isNativeShell()) return;
  import('#app/native/bridge.ts')
    .then((bridge) => bridge.applyNativeTextZoom(scale ?? 1))
    .catch(() => false);
}
