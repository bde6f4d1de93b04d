import { loadOnce } from '#base/loadOnce.ts';

/** The composer is large: pages start loading it before they need it, and share one load. */
export const preloadMessageInput = loadOnce(
  async () => (await import('#composer/MessageInput.svelte')).default,
);
