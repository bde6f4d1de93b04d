import { tick } from 'svelte';
import { MESSAGES_CONTAINER_ID } from '#app/anchors.ts';

/**
 * Keeps an element where the reader sees it while the page changes above it. Call it before the change.
 * What lies further down than the middle of the window is not being read yet.
 */
export async function keepInPlace(element: Element | null | undefined) {
  const area = element?.closest(`#${MESSAGES_CONTAINER_ID}`);
  if (!element || !area) return;
  const place = element.getBoundingClientRect().top;
  await tick();
  if (place < innerHeight / 2) area.scrollTop += element.getBoundingClientRect().top - place;
}
