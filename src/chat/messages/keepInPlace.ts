import { tick } from 'svelte';
import { scrollAreaOf } from '#chat/messages/scrollArea.ts';

/**
 * Keeps an element where the reader sees it while the page changes above it. Call it before the change.
 * What lies further down than the middle of the window is not being read yet.
 */
export async function keepInPlace(element: Element | null | undefined) {
  const area = scrollAreaOf(element);
  if (!element || !area) return;
  const place = element.getBoundingClientRect().top;
  await tick();
  if (place < innerHeight / 2) area.scrollTop += element.getBoundingClientRect().top - place;
}
