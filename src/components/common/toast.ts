import { get } from 'svelte/store';
import { isNativeShell } from '#app/native/platform.ts';
import { loadOnce } from '#base/loadOnce.ts';
import { i18n } from '#locales/i18n.ts';

type Kind = 'success' | 'error' | 'warning' | 'info';

export interface ToastOptions {
  /** Milliseconds until the toast goes by itself. */
  duration?: number;
  action?: { label: string; onClick: (event: MouseEvent) => void };
  [option: string]: unknown;
}

export const loadToastLayer = loadOnce(() => import('svelte-sonner'));

async function showInShell(kind: Kind, message: unknown) {
  const { nativeHaptic, showNativeToast } = await import('#app/native/bridge.ts');
  const shown = showNativeToast(String(message ?? ''), kind === 'error' ? 'long' : 'short');
  if (kind !== 'info') void nativeHaptic(kind);
  await shown;
}

function show(kind: Kind) {
  return (text: unknown, options?: ToastOptions) => {
    // The texts of failed calls come as keys.
    const message = kind === 'error' && typeof text === 'string' ? get(i18n).t(text) : text;
    if (isNativeShell()) void showInShell(kind, message);
    void loadToastLayer().then(({ toast }) => toast[kind](message as string, options));
  };
}

/** Tells the person how an action went. Messages wait until the page can show them. */
export const toast = {
  success: show('success'),
  error: show('error'),
  warning: show('warning'),
  info: show('info'),
};
