import { get } from 'svelte/store';
import { goto } from '$app/navigation';
import { isBuilt } from '#app/coming.ts';
import { mobile, showSettings } from '#app/stores.ts';

/** Phones have pages of their own for what a person sets. Until they are there, theirs are the desktop's. */
export const hasPhoneSettings = () => get(mobile) && isBuilt('/mobile/me');

/** Opens the user's settings: a dialog, or a page of its own on a phone. */
export async function showSettingsPanel() {
  const onPhone = hasPhoneSettings();
  showSettings.set(!onPhone);
  if (onPhone) await goto('/mobile/me');
}
