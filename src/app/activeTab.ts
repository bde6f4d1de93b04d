import { on } from 'svelte/events';
import { isLastActiveTab } from '#app/stores.ts';

/**
 * Of several open tabs the one looked at last notifies and sounds. Returns the release. Without
 * broadcast channels every tab counts as that one.
 */
export function watchActiveTab(): () => void {
  const channel = 'BroadcastChannel' in window ? new BroadcastChannel('active-tab-channel') : null;
  channel?.addEventListener('message', ({ data }) => {
    if (data === 'active') isLastActiveTab.set(false);
  });

  function claim() {
    if (document.visibilityState !== 'visible') return;
    isLastActiveTab.set(true);
    channel?.postMessage('active');
  }
  claim();
  const release = on(document, 'visibilitychange', claim);
  return () => {
    release();
    channel?.close();
  };
}
