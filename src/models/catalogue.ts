import { get, writable } from 'svelte/store';
import { getModels } from '#api/assistants.ts';
import { toErrorMessage } from '#api/errorText.ts';
import { PUBLIC_WEB_ORIGIN } from '#api/origin.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { onSessionEnd } from '#app/endSession.ts';
import { models, settings } from '#app/stores.ts';
import { latest } from '#base/latest.ts';
import { copyToClipboard } from '#components/common/clipboard.ts';
import { toast } from '#components/common/toast.ts';
import { sanitizeResponseContent } from '#content/answerText.ts';
import { markdownToPlainText } from '#content/plainText.ts';
import { i18n } from '#locales/i18n.ts';
import { saveSettings } from '#settings/userSettings.ts';

/** What an empty catalogue means: not asked yet or still on its way, unreachable, or truly empty. */
export const catalogueState = writable<'loading' | 'failed' | 'loaded'>('loading');

const readCatalogue = latest(() => getModels(readSessionToken()));

/** Asks for the catalogue again. When that fails, the one we have stays. */
export async function refreshModels() {
  catalogueState.update((state) => (state === 'failed' ? 'loading' : state));
  try {
    const catalogue = await readCatalogue();
    if (!catalogue) return;
    models.set(catalogue);
    catalogueState.set('loaded');
  } catch (failure) {
    catalogueState.set('failed');
    throw failure;
  }
}

onSessionEnd(() => {
  readCatalogue.cancel();
  models.set([]);
  catalogueState.set('loading');
});

/** Keeps the model in the sidebar, or takes it out. */
export async function togglePinnedModel(id: string) {
  const isPinned = get(settings).pinnedModels?.includes(id);
  try {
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

interface PictureOptions {
  language?: string;
  voice?: boolean;
  /** For a model without an id. */
  fallbackUrl?: string;
}

/** The address of a model's picture below the service's `base`. */
export function getModelProfileImageUrl(
  base: string,
  id: unknown,
  { language, voice, fallbackUrl }: PictureOptions = {},
): string {
  const isId = typeof id === 'string' || Number.isFinite(id);
  const name = isId ? String(id).trim() : '';
  if (!name) return fallbackUrl || '/static/tarnis-mark.png';
  const query = new URLSearchParams({ id: name });
  if (language?.trim()) query.set('lang', language.trim());
  if (voice) query.set('voice', 'true');
  return `${base.replace(/\/$/, '')}/assistants/model/profile/image?${query}`;
}
