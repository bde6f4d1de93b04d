import { get } from 'svelte/store';
import { goto } from '$app/navigation';
import { mobile, showSettings } from '#app/stores.ts';

/** Opens the user's settings: a dialog, or a page of its own on a phone. */
export async function showSettingsPanel() {
  const onPhone = get(mobile);
  showSettings.set(!onPhone);
  if (onPhone) await goto('/mobile/me');
}
