import { derived } from 'svelte/store';
import { i18n } from '#locales/i18n.ts';

/** Sample texts in the language of the gallery. The catalogs that visitors load stay without them. */
export const say = derived(
  i18n,
  ({ language }) =>
    (chinese: string, english: string) =>
      language === 'en-US' ? english : chinese,
);
