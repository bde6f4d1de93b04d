import { on } from 'svelte/events';
import { STORAGE_KEYS } from '#app/storageKeys.ts';
import { theme, type ThemeChoice } from '#app/stores.ts';
import { localStore } from '#base/browserStorage.ts';

/** Gives the page the chosen theme, and the browser's own bars their colour. */
export function applyThemeChoice(choice: ThemeChoice) {
  const prefersDark = window.matchMedia('(prefers-color-scheme: dark)').matches;
  const dark = choice === 'dark' || (choice === 'system' && prefersDark);
  const { classList } = document.documentElement;
  classList.toggle('dark', dark);
  classList.toggle('light', !dark);
  document
    .querySelector('meta[name="theme-color"]')
    ?.setAttribute('content', dark ? '#171717' : '#ffffff');
}

/** The person has chosen: for this page at once, on this device from now on. */
export function chooseTheme(choice: ThemeChoice) {
  theme.set(choice);
  localStore.write(STORAGE_KEYS.theme, choice);
  applyThemeChoice(choice);
}

/** The choice of this device, also when it is made in another window. */
export function followTheme(): () => void {
  theme.set((localStore.read(STORAGE_KEYS.theme) as ThemeChoice | null) ?? 'system');
  return on(window, 'storage', ({ key, newValue }) => {
    if (key !== STORAGE_KEYS.theme || !newValue) return;
    theme.set(newValue as ThemeChoice);
    applyThemeChoice(newValue as ThemeChoice);
  });
}
