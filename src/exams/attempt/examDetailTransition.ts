/*
 * Builds the fade for a paper: 220 ms coming in, 160 ms going out, or 120 ms without movement
 * where reduced motion is preferred.
 */
import { cubicOut } from 'svelte/easing';
import type { TransitionConfig } from 'svelte/transition';
import { prefersReducedMotion } from '#app/motion.ts';

interface Options {
  direction?: 'in' | 'out' | 'both';
}

/** A paper fades in from a little below its place. */
export function examDetailTransition(
  _paper: Element,
  { direction = 'both' }: Options = {},
): TransitionConfig {
  const isStill = prefersReducedMotion();
  return {
    duration: isStill ? 120 : direction === 'out' ? 160 : 220,
    easing: cubicOut,
    // `left` is 1 - progress, so the shift shrinks from 6px to 0.
    css: (progress, left) =>
      `opacity: ${progress}${isStill ? '' : `; transform: translateY(${left * 6}px)`}`,
  };
}
