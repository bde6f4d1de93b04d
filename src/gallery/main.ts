/*
 * Starts the gallery: texts begin loading unawaited while the component mounts.
 */
import '#styles/app.css';
import { mount } from 'svelte';
import Gallery from '#gallery/Gallery.svelte';
import { loadAllTexts } from '#locales/i18n.ts';

void loadAllTexts();

mount(Gallery, { target: document.body });
