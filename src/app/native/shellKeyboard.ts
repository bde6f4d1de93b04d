/*
 * Keeps CSS variables on the root element in step with the phone's keyboard, so that the composer
 * can sit above it. A show event stores the reported height, apply turns that into an inset, and
 * correct adjusts it over the next frames by where the composer really ended up. The open state
 * lives in the root's classes. Whatever has to be ended goes to keep.
 */
import { on } from 'svelte/events';
import {
  computeKeyboardInset,
  measureComposerOverflow,
  readKeyboardViewportMetrics,
} from '#app/native/keyboardInset.ts';
import { isMobileNativeShell } from '#app/native/platform.ts';

/** While these stand, the page doesn't measure the keyboard by itself. */
export const KEYBOARD_OPEN = [
  'tn-native-keyboard-open',
  'wx-native-keyboard-open',
  'wx-mobile-keyboard-open',
  'tn-keyboard-open',
];
const HEIGHTS = [
  '--tn-native-keyboard-height',
  '--wx-native-keyboard-height',
  '--tn-keyboard-inset',
];
const MOBILE_HEIGHT = '--wx-mobile-keyboard-height';

const MOST_CORRECTION = 96;

/** The phone tells when its keyboard comes and how high it is; the composer then lies right above it. */
export async function followNativeKeyboard(keep: (stop: () => void) => void) {
  if (!isMobileNativeShell()) return;
  const { style, classList } = document.documentElement;
  let reported = 0;
  /** What the reported height lacks, as the place of the composer shows. */
  let correction = 0;
  let lastOverflow = 0;
  const isOpen = () => classList.contains(KEYBOARD_OPEN[1]);

  // Most phones make the page lower for their keyboard: what it has lost already isn't covered.
  const tallest = new Map<number, number>();
  // At one width, a page that was 800 high and is now 500 has lost 300; of a reported 320 only 20
  // still cover it. Heights are kept by width, so a turned phone has its own record.
  function lostHeight() {
    const { layoutHeight } = readKeyboardViewportMetrics(0);
    const known = Math.max(layoutHeight, tallest.get(window.innerWidth) ?? 0);
    tallest.set(window.innerWidth, known);
    return known - layoutHeight;
  }
  // Notes the height at the start, for later losses to be measured against.
  lostHeight();
  keep(on(window, 'resize', lostHeight));

  function apply() {
    const covering = Math.max(0, reported - lostHeight());
    const inset = computeKeyboardInset(readKeyboardViewportMetrics(covering)) + correction;
    for (const name of HEIGHTS) style.setProperty(name, `${Math.max(0, Math.round(inset))}px`);
    style.setProperty(MOBILE_HEIGHT, '0px');
  }

  // An overflow of 30 raises the correction by 30, up to 96 in all. One of -20 takes a correction
  // of 30 back to 18, as 8 are left as a margin. Anything from -12 to 1, or above 96, ends the
  // steps.
  function correct(stepsLeft: number) {
    if (!isOpen() || !stepsLeft) return;
    const overflow = measureComposerOverflow();
    if (overflow > 1 && overflow <= MOST_CORRECTION) {
      // The last step has not helped.
      if (correction > 0 && overflow >= lastOverflow) return;
      correction = Math.min(MOST_CORRECTION, correction + overflow);
    } else if (overflow < -12) correction = Math.max(0, correction + overflow + 8);
    else return;
    lastOverflow = overflow;
    apply();
    requestAnimationFrame(() => correct(stepsLeft - 1));
  }

  function refresh() {
    if (!isOpen()) return;
    apply();
    // Waits a frame so that the composer is measured with the new inset, then allows at most four
    // steps.
    requestAnimationFrame(() => correct(4));
  }

  function open({ keyboardHeight }: { keyboardHeight: number }) {
    reported = Number.isFinite(keyboardHeight) ? Math.max(0, keyboardHeight) : 0;
    // The old correction belonged to another height, so each show event starts from zero.
    correction = lastOverflow = 0;
    classList.add(...KEYBOARD_OPEN);
    refresh();
  }

  function close() {
    reported = correction = lastOverflow = 0;
    classList.remove(...KEYBOARD_OPEN);
    for (const name of [...HEIGHTS, MOBILE_HEIGHT]) style.removeProperty(name);
  }

  // Kept before the plugin is loaded, so the classes and variables are cleared even if the import
  // fails.
  keep(close);
  if (window.visualViewport) {
    keep(on(window.visualViewport, 'resize', refresh));
    keep(on(window.visualViewport, 'scroll', refresh));
  }
  const body = new MutationObserver(refresh);
  // Only the body's style is watched. apply writes to the root element and so doesn't set this off
  // itself.
  body.observe(document.body, { attributeFilter: ['style'] });
  keep(() => body.disconnect());

  const { Keyboard } = await import('@capacitor/keyboard');
  const listeners = [
    Keyboard.addListener('keyboardWillShow', open),
    Keyboard.addListener('keyboardDidShow', open),
    Keyboard.addListener('keyboardWillHide', close),
    Keyboard.addListener('keyboardDidHide', close),
  ];
  // Each listener stands alone: one that can't be added leaves the others working.
  for (const listener of listeners)
    listener.then(
      (handle) => keep(() => void handle.remove()),
      () => {},
    );
}
