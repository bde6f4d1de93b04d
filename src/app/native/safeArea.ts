/*
 * Writes how much of each side of the screen the phone covers into CSS variables on the root
 * element. A probe element shows what the web view reports; where a side reports zero, an estimate
 * from the size of the screen takes its place, and classes and a data attribute tell that this
 * happened. watchNativeSafeArea repeats the work after resizes, turns and a return to the page.
 * setStatusBarHeight leaves its value in the root's style, where the next estimate reads it back.
 */
import { on } from 'svelte/events';
import { getNativePlatform } from '#app/native/platform.ts';

const SIDES = ['top', 'right', 'bottom', 'left'] as const;
type Insets = Record<(typeof SIDES)[number], number>;

const FALLBACK = ['tn-native-safe-area-fallback', 'wx-native-safe-area-fallback'];
const STATUS_BAR = ['--tn-native-status-bar-height', '--wx-native-status-bar-height'];

/** Styles may ask for each inset, and for how it came about. */
const variables = (side: string) => {
  // For "top", inForce holds --tn-native-safe-area-resolved-top, --tn-safe-area-top and their
  // --wx- twins.
  const names = (kind: string) => [`--tn-${kind}${side}`, `--wx-${kind}${side}`];
  return {
    estimated: names('native-safe-area-'),
    measured: names('native-safe-area-measured-'),
    inForce: [...names('native-safe-area-resolved-'), ...names('safe-area-')],
  };
};

interface Screen {
  platform: string;
  width: number;
  height: number;
  userAgent: string;
  touchPoints: number;
  statusBar: number;
}

/** The cut-outs of iPhones, by the short and the long side of their screens. */
const CUT_OUTS = [
  [360, 780, 50],
  [393, 852, 59],
  [430, 932, 59],
  [402, 874, 62],
  [440, 956, 62],
];

/**
 * NaN, infinite and negative values all become 0, so no broken length reaches the styles.
 */
const whole = (value: number) => (Number.isFinite(value) ? Math.max(0, Math.round(value)) : 0);

/** What an iPhone hides of the page where its web view doesn't say so. */
export function estimateIosSafeAreaInsets(screen: Screen): Insets {
  const none = { top: 0, right: 0, bottom: 0, left: 0 };
  if (screen.platform !== 'ios') return none;
  const [width, height] = [whole(screen.width), whole(screen.height)];
  // Sorting the sides lets one row of CUT_OUTS serve both orientations.
  const [short, long] = [Math.min(width, height), Math.max(width, height)];
  const isLandscape = width > height;
  const statusBar = Math.max(0, screen.statusBar);

  // An iPad may call itself a Macintosh, so touch points tell it from a real Mac. A short side of
  // 700 or more is enough by itself.
  const isTablet =
    /\biPad\b/i.test(screen.userAgent) ||
    (/\bMacintosh\b/i.test(screen.userAgent) && screen.touchPoints > 1) ||
    short >= 700;
  if (isTablet) return { ...none, top: Math.max(statusBar, isLandscape ? 20 : 24), bottom: 20 };

  // Rounded sizes may be slightly off: 392 × 850 still counts as 393 × 852.
  const isThis = (size: number[]) =>
    Math.abs(size[0] - short) <= 1 && Math.abs(size[1] - long) <= 2;
  const known = CUT_OUTS.find(isThis)?.[2] ?? 0;
  // A screen that isn't in the table still counts as having a cut-out from a long side of 812 on.
  const hasCutOut = known > 0 || long >= 812;
  if (isLandscape) {
    // Sizes outside the table go by the long side: 844 × 380 gives 47, 812 × 375 gives 44 and 667
    // × 375 gives 0.
    const side = known || (long >= 844 ? 47 : long >= 812 ? 44 : 0);
    // Without a cut-out this stays 0, whatever the status bar's height. Both sides get the same
    // inset, since the way the phone was turned isn't known here.
    const beside = side && Math.max(statusBar, side);
    return { top: 0, right: beside, bottom: hasCutOut ? 21 : 0, left: beside };
  }
  // A 375 × 667 screen gets 20 and an unlisted one with a cut-out 47, unless the status bar is
  // higher.
  const top = Math.max(statusBar, known || (hasCutOut ? 47 : 20));
  return { ...none, top, bottom: hasCutOut ? 34 : 0 };
}

/** What the web view itself says. */
function measure(): Insets {
  const probe = document.createElement('div');
  const paddings = SIDES.map((side) => `padding-${side}: env(safe-area-inset-${side}, 0px)`);
  // Script can't read env() directly, so the insets are set as paddings and read from the computed
  // style. Fixed and hidden, the probe neither moves nor covers the page.
  probe.style.cssText = `position: fixed; visibility: hidden; ${paddings.join(';')}`;
  document.body.append(probe);
  // The computed style is live, so it must be read before the probe leaves the document.
  const style = getComputedStyle(probe);
  const insets = SIDES.map((side) => [
    side,
    parseFloat(style.getPropertyValue(`padding-${side}`)) || 0,
  ]);
  probe.remove();
  return Object.fromEntries(insets) as Insets;
}

export function applyNativeSafeArea() {
  const { style, classList, dataset } = document.documentElement;
  const measured = measure();
  const estimated = estimateIosSafeAreaInsets({
    platform: getNativePlatform(),
    width: window.innerWidth || (window.visualViewport?.width ?? 0),
    height: window.innerHeight || (window.visualViewport?.height ?? 0),
    userAgent: navigator.userAgent,
    touchPoints: navigator.maxTouchPoints,
    statusBar: parseFloat(style.getPropertyValue(STATUS_BAR[0])) || 0,
  });
  let isEstimated = false;
  for (const side of SIDES) {
    // Each side is decided by itself: a measured 0 with an estimate of 59 puts 59 in force, while
    // a measured 47 stays and its fallback is 0.
    const fallback = measured[side] > 0 ? 0 : estimated[side];
    isEstimated ||= fallback > 0;
    const names = variables(side);
    const set = (name: string, inset: number) => style.setProperty(name, `${whole(inset)}px`);
    for (const name of names.estimated) set(name, fallback);
    for (const name of names.measured) set(name, measured[side]);
    for (const name of names.inForce) set(name, Math.max(measured[side], fallback));
  }
  for (const name of FALLBACK) classList.toggle(name, isEstimated);
  dataset.nativeSafeAreaFallback = String(isEstimated);
}

export function setStatusBarHeight(height: number) {
  for (const name of STATUS_BAR)
    document.documentElement.style.setProperty(name, `${whole(height)}px`);
  // Must follow the loop, because applyNativeSafeArea reads the height from the variable just set.
  applyNativeSafeArea();
}

/** Phones tell the new insets a moment after they were turned. */
const LATER = [120, 360, 900];

export function watchNativeSafeArea(): () => void {
  let frame = 0;
  let timers: ReturnType<typeof setTimeout>[] = [];
  const schedule = () => {
    // Several events before the next frame lead to a single measurement.
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(applyNativeSafeArea);
  };
  const burst = () => {
    schedule();
    timers = LATER.map((time) => setTimeout(schedule, time));
  };
  const stops = [
    on(window, 'resize', schedule),
    on(window, 'orientationchange', burst),
    on(document, 'visibilitychange', () => document.hidden || burst()),
    window.visualViewport ? on(window.visualViewport, 'resize', schedule) : () => {},
  ];
  burst();
  return () => {
    cancelAnimationFrame(frame);
    for (const timer of timers) clearTimeout(timer);
    for (const stop of stops) stop();
    clear();
  };
}

/**
 * Also removes the height that setStatusBarHeight stored, so a later start doesn't inherit it.
 */
function clear() {
  const { style, classList, dataset } = document.documentElement;
  const names = SIDES.flatMap((side) => Object.values(variables(side)).flat());
  for (const name of [...names, ...STATUS_BAR]) style.removeProperty(name);
  classList.remove(...FALLBACK);
  delete dataset.nativeSafeAreaFallback;
}
