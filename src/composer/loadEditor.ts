import { loadOnce } from '#base/loadOnce.ts';

/** The editor is large: it is loaded when somebody begins to write. */
export const loadEditor = loadOnce(
  async () => (await import('#composer/rich/MessageEditor.svelte')).default,
);

/** The same for any other text. */
export const loadRichTextInput = loadOnce(
  async () => (await import('#composer/rich/RichTextInput.svelte')).default,
);
