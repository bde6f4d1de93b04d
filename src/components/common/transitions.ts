import { cubicOut, linear, quartOut } from 'svelte/easing';
import type { TransitionConfig } from 'svelte/transition';
import { prefersReducedMotion } from '#app/motion.ts';

const REDUCED: TransitionConfig = { duration: 120, easing: linear, css: (t) => `opacity:${t};` };

interface FlyAndScale {
  y?: number;
  start?: number;
  duration?: number;
}

/** How dialog boxes and menus come and go: a small drop into place while growing to full size. */
export function flyAndScale(
  element: Element,
  { y = -8, start = 0.95, duration = 200 }: FlyAndScale = {},
): TransitionConfig {
  const { transform } = getComputedStyle(element);
  // A positioned element keeps its place.
  const kept = transform === 'none' ? '' : `${transform} `;
  if (prefersReducedMotion())
    return { ...REDUCED, css: (t) => `${kept && `transform:${kept};`}opacity:${t};` };
  return {
    duration,
    easing: quartOut,
    css: (t) =>
      `transform:${kept}translate3d(0,${y * (1 - t)}px,0) scale(${start + (1 - start) * t});opacity:${t};`,
  };
}

/** The dimmed ground behind an overlay. */
export function groundFade(_ground: Element, { enter = 200, leave = 200 } = {}) {
  return ({ direction = 'in' }: { direction?: 'in' | 'out' } = {}): TransitionConfig =>
    prefersReducedMotion()
      ? REDUCED
      : { duration: direction === 'in' ? enter : leave, css: (t) => `opacity:${t};` };
}

/** A panel at the lower edge of the screen leaves downwards by its own height. */
export function sinkAway(panel: HTMLElement): TransitionConfig {
  if (prefersReducedMotion()) return REDUCED;
  const height = Math.max(1, panel.offsetHeight);
  return {
    duration: 180,
    easing: cubicOut,
    css: (t, left) => `transform:translateY(${left * height}px);opacity:${t};`,
  };
}
