import type { Attachment } from 'svelte/attachments';
import { cubicOut } from 'svelte/easing';
import { on } from 'svelte/events';
import type { TransitionConfig } from 'svelte/transition';
import { isNativeShell } from '#app/native/platform.ts';
import { sessionStore } from '#base/browserStorage.ts';

export function prefersReducedMotion(): boolean {
  return (
    typeof window !== 'undefined' && window.matchMedia('(prefers-reduced-motion: reduce)').matches
  );
}

/** For scrolling by script. */
export function scrollBehavior(): ScrollBehavior {
  return prefersReducedMotion() ? 'auto' : 'smooth';
}

export function motionDuration(duration: number): number {
  return prefersReducedMotion() ? Math.min(120, Math.max(0, duration)) : duration;
}

export function motionDelay(delay: number): number {
  return prefersReducedMotion() ? 0 : delay;
}

interface Fade {
  duration: number;
  delay?: number;
}

/**
 * For what is opaque once it is there. Svelte's `fade` asks how opaque an element is, and to answer, the
 * browser has to lay out a page that is still being made.
 */
export const appear = (_element: Element, { duration, delay = 0 }: Fade): TransitionConfig => ({
  duration: motionDuration(duration),
  delay: motionDelay(delay),
  css: (progress) => `opacity: ${progress}`,
});

// Navigation

export type RouteDirection = 'forward' | 'back' | 'lateral' | 'replace';

const segmentsOf = (path: string) =>
  path
    .split('/')
    .map((segment) => segment.trim())
    .filter(Boolean);

/** Where a navigation leads, seen from the page it leaves. */
export function routeDirection(from: string, to: string, navigationType: string): RouteDirection {
  const [source, target] = [segmentsOf(from), segmentsOf(to)];
  if (source.join('/') === target.join('/')) return 'replace';
  const sameSection = source[0] === target[0];
  if (navigationType === 'popstate') return sameSection ? 'back' : 'lateral';
  if (!sameSection) return 'lateral';
  if (target.length === source.length) return 'replace';
  return target.length > source.length ? 'forward' : 'back';
}

function isSafari() {
  const agent = navigator.userAgent;
  return (
    /AppleWebKit/.test(agent) &&
    /Safari/.test(agent) &&
    !/Chrom|Edg|OPR|CriOS|FxiOS|SamsungBrowser/.test(agent)
  );
}

/** Where this is false, the pages' own transitions animate a change of page. */
export function canUseViewTransitions(): boolean {
  return (
    typeof document !== 'undefined' &&
    'startViewTransition' in document &&
    !prefersReducedMotion() &&
    !isNativeShell() &&
    !isSafari()
  );
}

const TRANSITION_CLASSES = [
  'tn-route-motion-enhanced',
  'tn-route-transitioning',
  'tn-vt-forward',
  'tn-vt-back',
  'tn-vt-lateral',
  'tn-vt-replace',
];

export function endRouteTransition() {
  const root = document.documentElement;
  root.classList.remove(...TRANSITION_CLASSES);
  delete root.dataset.tnRouteTransition;
}

export function beginRouteTransition(direction: RouteDirection) {
  endRouteTransition();
  if (!canUseViewTransitions()) return;
  const root = document.documentElement;
  root.classList.add('tn-route-motion-enhanced', 'tn-route-transitioning', `tn-vt-${direction}`);
  root.dataset.tnRouteTransition = direction;
}

/** The latest change of page: what would take the ground from under a second press waits until it is over. */
export const pageChange: { isOver: Promise<unknown> } = { isOver: Promise.resolve() };

export function markViewTransitionSupport() {
  document.documentElement.classList.toggle('tn-route-no-vt', !canUseViewTransitions());
}

const movesByItself = () => !canUseViewTransitions() && !prefersReducedMotion();

function rise(distance: number, duration: number): TransitionConfig {
  return {
    duration: movesByItself() ? duration : 0,
    easing: cubicOut,
    css: (_progress, left) => `transform: translateY(${left * distance}px)`,
  };
}

export const routePageIn = (_page: Element) => rise(12, 220);
export const riseIn = (_block: Element) => rise(20, 240);

/** The leaving page fades over the arriving one, out of the flow. */
export function routePageOut(_page: Element): TransitionConfig {
  return {
    duration: movesByItself() ? 180 : 0,
    easing: cubicOut,
    css: (progress) => `position: absolute; inset: 0; pointer-events: none; opacity: ${progress}`,
  };
}

// Blocks that enter once a visit

const visited = new Set<string>();

/** True the first time a key is asked for in this browser session. */
export function isFirstVisit(key: string): boolean {
  if (!key || typeof window === 'undefined' || prefersReducedMotion()) return false;
  const name = `tn.visit.${key}`;
  if (visited.has(name) || sessionStore.read(name) !== null) return false;
  // Where the browser keeps no session storage, the page remembers.
  if (!sessionStore.write(name, '1')) visited.add(name);
  return true;
}

interface RevealOptions {
  /** Without a key the block enters each time it is shown. */
  key?: string;
  selector?: string;
  max?: number;
}

/** Lets the parts of a block enter one after the other, the first time it is shown. */
export function revealOnFirstVisit(options: RevealOptions = {}): Attachment<HTMLElement> {
  return (container) => {
    const key = options.key || container.dataset.revealKey || '';
    const plays = key ? isFirstVisit(key) : !prefersReducedMotion();
    if (!plays) {
      delete container.dataset.reveal;
      for (const item of container.querySelectorAll<HTMLElement>('[data-reveal-item]')) {
        delete item.dataset.revealItem;
        item.style.removeProperty('--tn-stagger-index');
      }
      return;
    }
    container.dataset.reveal = 'true';
    const items = options.selector
      ? container.querySelectorAll<HTMLElement>(options.selector)
      : (container.children as HTMLCollectionOf<HTMLElement>);
    [...items].slice(0, options.max ?? 8).forEach((item, index) => {
      item.dataset.revealItem = 'true';
      item.style.setProperty('--tn-stagger-index', String(index));
    });
  };
}

// The mark that slides to the active tab

const ACTIVE_TAB =
  ':scope > :is(.active, [aria-selected="true"], [aria-current="page"], [aria-pressed="true"], [data-active="true"])';

const ACTIVE_ATTRIBUTES = ['class', 'aria-selected', 'aria-current', 'aria-pressed', 'data-active'];

function boxInside(strip: HTMLElement, child: HTMLElement) {
  if (child.offsetParent === strip) {
    const { offsetLeft: left, offsetTop: top, offsetWidth: width, offsetHeight: height } = child;
    return { left, top, width, height };
  }
  const [outer, inner] = [strip.getBoundingClientRect(), child.getBoundingClientRect()];
  return {
    left: inner.left - outer.left + strip.scrollLeft,
    top: inner.top - outer.top + strip.scrollTop,
    width: inner.width,
    height: inner.height,
  };
}

export function tabIndicator(options: { activeSelector?: string } = {}): Attachment<HTMLElement> {
  return (strip) => {
    const indicator =
      strip.querySelector<HTMLElement>(':scope > .tn-tab-indicator') ??
      document.createElement('span');
    indicator.className = 'tn-tab-indicator';
    indicator.setAttribute('aria-hidden', 'true');
    if (!indicator.isConnected) strip.prepend(indicator);
    strip.dataset.hasIndicator = 'true';

    let frame = 0;
    function measure() {
      frame = 0;
      const active = strip.querySelector<HTMLElement>(options.activeSelector ?? ACTIVE_TAB);
      if (!active) {
        indicator.style.opacity = '0';
        return;
      }
      const { borderRadius } = getComputedStyle(active);
      const box = Object.entries(boxInside(strip, active)).map(([side, px]) => [side, `${px}px`]);
      Object.assign(indicator.style, Object.fromEntries(box), { borderRadius, opacity: '1' });
    }
    const schedule = () => {
      frame ||= requestAnimationFrame(measure);
    };

    const sizes = new ResizeObserver(schedule);
    sizes.observe(strip);
    const changes = new MutationObserver((records) => {
      if (records.some(({ target }) => target !== indicator)) schedule();
    });
    // A count that arrives late makes its tab wider, and moves the ones behind it.
    const texts = { childList: true, characterData: true };
    changes.observe(strip, { attributeFilter: ACTIVE_ATTRIBUTES, subtree: true, ...texts });
    const stopListening = on(strip, 'scroll', schedule, { passive: true });
    schedule();

    return () => {
      cancelAnimationFrame(frame);
      sizes.disconnect();
      changes.disconnect();
      stopListening();
      indicator.remove();
      delete strip.dataset.hasIndicator;
    };
  };
}
