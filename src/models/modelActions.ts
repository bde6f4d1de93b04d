/*
 * Pins models, copies links to them and shortens their descriptions; a failed save or copy ends in
 * a toast.
 */
import { get } from 'svelte/store';
import { toErrorMessage } from '#api/errorText.ts';
import { PUBLIC_WEB_ORIGIN } from '#api/origin.ts';
import { settings } from '#app/stores.ts';
import { copyToClipboard } from '#components/common/clipboard.ts';
import { toast } from '#components/common/toast.ts';
import { sanitizeResponseContent } from '#content/answerText.ts';
import { markdownToPlainText } from '#content/plainText.ts';
import { i18n } from '#locales/i18n.ts';
import { saveSettings } from '#settings/userSettings.ts';

/** Keeps the model in the sidebar, or takes it out. */
export async function togglePinnedModel(id: string) {
  // Read before saving, from the store and not from the service: the press means what the person
  // saw, even if the service's own list differs.
  const isPinned = get(settings).pinnedModels?.includes(id);
  try {
    // The change is made to the list passed in, and the Set keeps a model that is already there
    // from being listed twice.
    await saveSettings(({ pinnedModels = [] }) => ({
      pinnedModels: isPinned
        ? pinnedModels.filter((pinned) => pinned !== id)
        : [...new Set([...pinnedModels, id])],
    }));
  } catch (failure) {
    toast.error(toErrorMessage(failure));
  }
}

/** The link opens a new chat with the model. */
export async function copyModelLink(id: string) {
  const { t } = get(i18n);
  const copied = await copyToClipboard(`${PUBLIC_WEB_ORIGIN}/?model=${encodeURIComponent(id)}`);
  if (copied) toast.success(t('Copied link to clipboard'));
  else toast.error(t('Failed to copy link'));
}

/** A model's description as one line, for hints. */
export const shortDescription = (description: string | null | undefined) =>
  markdownToPlainText(sanitizeResponseContent(description ?? ''), { maxLength: 320 });
