/*
 * Follows one finger from touchstart to touchend and reloads the page when the damped pull has
 * reached 64 px. The move listener exists only between an accepted start and the end of that
 * touch, and the current pull is the one state the handlers share. A pull counts only from a top
 * bar, with the page scrolled to its top, no keyboard open and nothing lying over the page.
 */
import { on } from 'svelte/events';
import { isNativeShell } from '#app/native/platform.ts';
import { topmostLayer } from '#app/viewportOverlays.ts';

const RELEASE_AT = 64;
const DAMPING = 0.55;

/** How far the page follows a finger that moved down by `distance`. */
export function dampedPull(distance: number, windowHeight: number): number {
  // The result nears the span but never reaches it, so the span must stay above 64. At a height of
  // 500 it is 120, and 250 px of finger give 16500 / 257.5, about 64.1.
  const span = Math.max(windowHeight * 0.24, 120);
  return (distance * span * DAMPING) / (span + DAMPING * Math.abs(distance));
}

const SCROLLERS = [
  '#tn-messages-container',
  '.tn-page-scroll',
  '.wx-page',
  '.tn-native-page',
  '.wx-mobile-me-page',
  '.tn-mobile-me-page',
  '.tn-admin-page',
];

function pageScrollOffset() {
  const content = document.querySelector('.tn-route-content');
  const candidates = [
    ...SCROLLERS.map((selector) => content?.querySelector(selector)),
    content,
    document.scrollingElement,
  ];
  // The first candidate that really overflows is taken; the 2 px keep rounding from passing for a
  // scroller.
  const scroller = candidates.find(
    (element) => element && element.scrollHeight > element.clientHeight + 2,
  );
  return Math.max(window.scrollY, scroller?.scrollTop ?? 0);
}

/** A page's top bar. Other navigations, such as an answer's map, scroll with the page. */
const isPullZone = (target: EventTarget | null) =>
  target instanceof Element && target.closest('.tn-app-topbar, .tn-nav, .tn-native-nav') !== null;

const isRefused = (target: EventTarget | null) =>
  !isPullZone(target) ||
  document.documentElement.classList.contains('wx-mobile-keyboard-open') ||
  topmostLayer() !== null;

/**
 * Pulling the page's top bar down on a touch screen reloads the page. `onReady` tells whether
 * letting go now would do it.
 */
export function watchPullToRefresh(onReady: (ready: boolean) => void): () => void {
  if (isNativeShell()) return () => {};
  let stopMoves = () => {};
  let pull = 0;

  function show(distance: number) {
    pull = distance;
    onReady(pull >= RELEASE_AT);
  }
  function stopTracking() {
    stopMoves();
    stopMoves = () => {};
    show(0);
  }
  function start({ target, touches: [first] }: TouchEvent) {
    // Ends a pull left over from an earlier touch, so that two move listeners never run together.
    stopTracking();
    if (!first || isRefused(target)) return;

    function move(event: TouchEvent) {
      const [down, across] = [
        event.touches[0].clientY - first.clientY,
        Math.abs(event.touches[0].clientX - first.clientX),
      ];
      if (isRefused(target)) return;
      // A mostly sideways move ends the tracking until the next touchstart, whereas a short or
      // upward one merely sets the pull back to 0.
      if (across > Math.abs(down) && across > 10) return stopTracking();
      if (down <= 10 || pageScrollOffset() > 0) return show(0);
      show(dampedPull(down, window.innerHeight));
      if (event.cancelable) event.preventDefault();
    }
    // Must not be passive, or preventDefault in move would have no effect and the browser would
    // scroll along.
    stopMoves = on(document, 'touchmove', move, { passive: false });
  }
  function end(event: TouchEvent) {
    // Read before stopTracking, which sets the pull to 0.
    const released = pull >= RELEASE_AT && isPullZone(event.target);
    stopTracking();
    if (released) location.reload();
  }

  const passive = { passive: true };
  const stops = [
    on(document, 'touchstart', start, passive),
    on(document, 'touchend', end, passive),
    on(document, 'touchcancel', stopTracking, passive),
  ];
  return () => {
    for (const stop of stops) stop();
    stopMoves();
  };
}
