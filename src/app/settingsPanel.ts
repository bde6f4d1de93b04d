import { get } from 'svelte/store';
import { goto } from '$app/navigation';
import { mobile, showSettings } from '#app/stores.ts';

/** Opens the user's settings: a dialog, or on a phone the pages of their own that it has for them. */
export async function showSettingsPanel() {
  const onPhone = get(mobile);
  showSettings.set(!onPhone);
  if (onPhone) await goto('/mobile/me');
}
