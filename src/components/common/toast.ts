import { get } from 'svelte/store';
import { isNativeShell } from '#app/native/platform.ts';
import { loadAtLast, loadOnce } from '#base/loadOnce.ts';
import { i18n } from '#locales/i18n.ts';

type Kind = 'success' | 'error' | 'warning' | 'info';

export interface ToastOptions {
  /** A toast with the same id is replaced. `dismissToast` takes it away. */
  id?: string;
  /** Milliseconds until the toast goes by itself. */
  duration?: number;
  /** Stands below, in smaller print. */
  description?: string;
  action?: { label: string; onClick: (event: MouseEvent) => void };
  [option: string]: unknown;
}

export const loadToastLayer = loadOnce(() => loadAtLast(() => import('svelte-sonner')));

async function showInShell(kind: Kind, message: unknown) {
  const { nativeHaptic, showNativeToast } = await import('#app/native/bridge.ts');
  const shown = showNativeToast(String(message ?? ''), kind === 'error' ? 'long' : 'short');
  if (kind !== 'info') void nativeHaptic(kind);
  await shown;
}

type Toasts = Awaited<ReturnType<typeof loadToastLayer>>['toast'];

/** Passing messages share a few lines, however many come at once. The line written first comes first. */
let lines = [1, 2, 3].map((line) => ({ id: `line ${line}`, message: null as unknown }));

/** Frees the line that says the same already, else the oldest one. */
function takeLine(toasts: Toasts, message: unknown): string {
  const line = lines.find((one) => one.message === message) ?? lines[0];
  lines = [...lines.filter((one) => one !== line), { id: line.id, message }];
  toasts.dismiss(line.id);
  return line.id;
}

function show(kind: Kind) {
  return (text: unknown, options: ToastOptions = {}) => {
    // Texts come translated or as keys, and failures read as their text. A component stays one.
    const message = typeof text === 'function' ? text : get(i18n).t(String(text ?? ''));
    if (isNativeShell())
      void showInShell(kind, [message, options.description].filter(Boolean).join('\n'));
    void loadToastLayer().then(({ toast }) => {
      // What offers a button stays until its own time is over.
      const line = options.action ? {} : { id: takeLine(toast, message) };
      toast[kind](message as string, { ...line, ...options });
    });
  };
}

/** Tells the person how an action went. Messages wait until the page can show them. */
export const toast = {
  success: show('success'),
  error: show('error'),
  warning: show('warning'),
  info: show('info'),
};

export function dismissToast(id: string) {
  void loadToastLayer().then(({ toast }) => toast.dismiss(id));
}
