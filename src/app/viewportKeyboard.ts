/*
 * Works out how much of the page an on-screen keyboard covers and writes the result to the root
 * element as classes and CSS variables. Focus, window and visual viewport events lead to one sync
 * per animation frame, which measures afresh and then either sets or resets the marks. While the
 * phone's shell measures by itself, its open classes and heights are left alone here.
 */
import { on } from 'svelte/events';
import { isTextField } from '#app/keyboardCore.ts';
import { computeKeyboardInset, readKeyboardViewportMetrics } from '#app/native/keyboardInset.ts';
import { isNativeShell } from '#app/native/platform.ts';
import { oncePerFrame } from '#app/viewportFrames.ts';

const OPEN = ['tn-keyboard-open', 'wx-mobile-keyboard-open'];
const SEEN_IN_VIEWPORT = ['tn-visual-keyboard-open', 'wx-visual-keyboard-open'];
const HEIGHTS = ['--tn-keyboard-inset', '--wx-mobile-keyboard-height'];
const VIEWPORT_HEIGHTS = ['--tn-visual-keyboard-height', '--wx-visual-keyboard-height'];

/** The bridge to the phone sets this class while it measures the keyboard itself. */
const measuredByShell = () =>
  document.documentElement.classList.contains('wx-native-keyboard-open');

const setStyles = (names: string[], value: string) => {
  for (const name of names) document.documentElement.style.setProperty(name, value);
};
const clearStyles = (names: string[]) => {
  for (const name of names) document.documentElement.style.removeProperty(name);
};

/**
 * The marks taken from the visual viewport always go. The general ones stay while the shell
 * measures, because they then describe a keyboard that is open.
 */
export function resetKeyboardClasses() {
  const { classList } = document.documentElement;
  classList.remove(...SEEN_IN_VIEWPORT);
  clearStyles(VIEWPORT_HEIGHTS);
  if (measuredByShell()) return;
  classList.remove(...OPEN);
  clearStyles(HEIGHTS);
}

interface Viewport {
  layoutHeight: number;
  height: number;
  offsetTop: number;
}

/** What an on-screen keyboard covers of the page. Browser bars that come and go are smaller. */
export function coveredByKeyboard({ layoutHeight, height, offsetTop }: Viewport): number {
  // An offset below zero counts as 0, so that it can't enlarge the result: 844 - 444 - 0 gives
  // 400.
  const covered = Math.max(0, Math.round(layoutHeight - height - Math.max(0, offsetTop)));
  // The limit grows with the page: 12 % of 844 is 101.28, while below a height of 800 the 96 px
  // apply.
  return covered > Math.max(96, layoutHeight * 0.12) ? covered : 0;
}

function keyboardHeight() {
  // Without a focused text field no keyboard is assumed, however small the viewport is.
  if (!isTextField(document.activeElement)) return 0;
  const metrics = readKeyboardViewportMetrics(0);
  if (isNativeShell()) return computeKeyboardInset(metrics);
  // The height catches a phone held sideways, which may be wider than 768.
  const isPhone = window.innerWidth < 768 || window.innerHeight < 480;
  const onTouchPhone = isPhone && window.matchMedia('(any-pointer: coarse)').matches;
  if (!onTouchPhone || !window.visualViewport) return 0;
  return coveredByKeyboard({
    layoutHeight: metrics.layoutHeight,
    height: metrics.visualViewportHeight,
    offsetTop: metrics.visualViewportOffsetTop,
  });
}

export function syncKeyboardClasses() {
  const { classList } = document.documentElement;
  if (measuredByShell()) {
    resetKeyboardClasses();
    classList.add(...OPEN);
    return;
  }
  const height = keyboardHeight();
  if (!height) return resetKeyboardClasses();
  classList.add(...OPEN);
  setStyles(HEIGHTS, `${height}px`);
  // Both height variables have just been set. In the shell the second is overwritten with 0px, and
  // only --tn-keyboard-inset keeps the real height.
  if (isNativeShell()) {
    // The shell lifts the page by itself.
    setStyles(['--wx-mobile-keyboard-height'], '0px');
  } else {
    classList.add(...SEEN_IN_VIEWPORT);
    setStyles(VIEWPORT_HEIGHTS, `${height}px`);
  }
}

/** Tells the page's styles whether an on-screen keyboard is open, and how much it covers. */
export function watchKeyboard(): () => void {
  const sync = oncePerFrame(syncKeyboardClasses);
  let leaving: ReturnType<typeof setTimeout> | undefined;
  // Drops a pending focusout check, since this sync covers it.
  const syncNow = () => {
    clearTimeout(leaving);
    sync();
  };
  // Focus often moves straight on to the next field.
  const syncSoon = () => {
    clearTimeout(leaving);
    leaving = setTimeout(sync, 80);
  };
  const viewport = window.visualViewport;
  const stops = [
    on(document, 'focusin', syncNow),
    on(document, 'focusout', syncSoon),
    on(window, 'resize', sync),
    on(window, 'orientationchange', syncNow),
    ...(viewport ? [on(viewport, 'resize', syncNow), on(viewport, 'scroll', syncNow)] : []),
  ];
  // The first run doesn't wait for a frame, so the marks are right as soon as the watcher starts.
  syncKeyboardClasses();
  return () => {
    for (const stop of stops) stop();
    clearTimeout(leaving);
    // A frame still waiting would set the marks again after the reset below.
    sync.cancel();
    resetKeyboardClasses();
  };
}
