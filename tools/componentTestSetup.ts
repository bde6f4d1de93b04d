import 'vitest-browser-svelte';
import '#styles/app.css';
import { afterEach } from 'vitest';
import { loadAllTexts } from '#locales/i18n.ts';

await loadAllTexts();

// What was typed in one test is no draft for the next.
afterEach(() => sessionStorage.clear());
