import { get } from 'svelte/store';
import type { ExportLabels } from '#content/chatExport.ts';
import { i18n } from '#locales/i18n.ts';

/** What documents call the people in a chat, and a picture that they can't show. */
export function exportLabels(): ExportLabels {
  const { t } = get(i18n);
  return { image: t('Image'), roles: { user: t('User'), assistant: t('Assistant') } };
}
