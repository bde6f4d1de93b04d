import { get } from 'svelte/store';
import { settings, user } from '#app/stores.ts';
import { applyTextScale } from '#app/viewportTextScale.ts';
import { readStoredSettings } from '#settings/storedSettings.ts';

/** Gives the page the user's text size and contrast, from the stored copy until the service answers. */
export function followSettings(): () => void {
  const stopUser = user.subscribe((current) => {
    if (current && !Object.keys(get(settings)).length) settings.set(readStoredSettings());
  });
  const stopSettings = settings.subscribe(({ textScale, highContrastMode }) => {
    applyTextScale(textScale);
    document.documentElement.classList.toggle('tn-high-contrast', Boolean(highContrastMode));
  });
  return () => {
    stopUser();
    stopSettings();
  };
}
