import { writable } from 'svelte/store';
import { getModels } from '#api/assistants.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { onSessionEnd } from '#app/endSession.ts';
import { models } from '#app/stores.ts';
import { latest } from '#base/latest.ts';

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
