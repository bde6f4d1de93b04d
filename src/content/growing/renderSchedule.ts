import { flushSync, tick } from 'svelte';
import { writable } from 'svelte/store';

/** What is drawn when: formulas and pieces of long texts come with the reader's eye, or all for paper. */

/** True while everything must be there at once: for printing, and for files drawn from the page. */
export const katexForceRender = writable(false);

let listening = false;

export function installPrintRenderListeners() {
  if (listening || typeof window === 'undefined') return;
  listening = true;
  window.addEventListener('beforeprint', () => {
    katexForceRender.set(true);
    // The browser takes the page as it is when this returns.
    flushSync();
  });
  window.addEventListener('afterprint', () => katexForceRender.set(false));
  window
    .matchMedia('print')
    .addEventListener('change', ({ matches }) => katexForceRender.set(matches));
}

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** Resolves when no formula inside the element is pending, or when the time is up. */
export async function waitForKatexRender(element: Element, timeout = 4000) {
  const end = performance.now() + timeout;
  await tick();
  while (performance.now() < end && element.querySelector('.tn-katex-pending')) await pause(32);
}
