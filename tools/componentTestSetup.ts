import 'vitest-browser-svelte';
import '#styles/app.css';
