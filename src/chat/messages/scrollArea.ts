import { MediaQuery } from 'svelte/reactivity';
import { MESSAGES_CONTAINER_ID } from '#app/anchors.ts';

/** Too low for anything to stand still in it: a phone on its side, or a page magnified four times. */
export const lowWindow = new MediaQuery('max-height: 30rem');

/** What scrolls the messages around an element. In a low window the composer scrolls along, in what holds both. */
export function scrollAreaOf(element: Element | null | undefined) {
  const messages = element?.closest<HTMLElement>(`#${MESSAGES_CONTAINER_ID}`);
  if (!messages || getComputedStyle(messages).overflowY !== 'visible') return messages;
  return messages.parentElement;
}
