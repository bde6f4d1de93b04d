import 'vitest-browser-svelte';
import '#styles/app.css';
import { loadAllTexts } from '#locales/i18n.ts';

await loadAllTexts();
