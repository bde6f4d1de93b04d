import { derived } from 'svelte/store';
import { i18n } from '#locales/i18n.ts';

/** What the window is called where no page names itself. */
export const documentTitle = derived(i18n, ({ language }) =>
  language.startsWith('zh') ? 'Tarnis ｜ AI 精准学' : 'Tarnis | AI Learning',
);
