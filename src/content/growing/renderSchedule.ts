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

export const MAX_ACTIVE_MATH_RENDERS = 40;

const slots = new Set<string>();
const waiting = new Set<() => void>();

/** Formulas that hold HTML are counted; only forced ones pass the limit. */
export function acquireMathRenderSlot(id: string, force: boolean): boolean {
  if (!id) return false;
  if (!force && !slots.has(id) && slots.size >= MAX_ACTIVE_MATH_RENDERS) return false;
  slots.add(id);
  return true;
}

export function releaseMathRenderSlot(id: string) {
  if (!slots.delete(id)) return;
  const [next] = waiting;
  if (!next) return;
  waiting.delete(next);
  next();
}

/** Calls back once, when a slot is free. Returns a function that gives up the place in the queue. */
export function waitForMathRenderSlot(callback: () => void): () => void {
  waiting.add(callback);
  return () => waiting.delete(callback);
}

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** Resolves when no formula inside the element is pending, or when the time is up. */
export async function waitForKatexRender(element: Element, timeout = 4000) {
  const end = performance.now() + timeout;
  await tick();
  while (performance.now() < end && element.querySelector('.tn-katex-pending')) await pause(32);
}
