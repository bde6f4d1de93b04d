import { loadOnce } from '#base/loadOnce.ts';

/** The editor is large: it is loaded when somebody begins to write. */
export const loadEditor = loadOnce(
  async () => (await import('#composer/rich/MessageEditor.svelte')).default,
);
