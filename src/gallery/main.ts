import '#styles/app.css';
import { mount } from 'svelte';
import Gallery from '#gallery/Gallery.svelte';

mount(Gallery, { target: document.body });
