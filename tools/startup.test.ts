/*
 * Runs the page's start-up scripts by name in a `node:vm` context whose globals are a handful of
 * plain objects. Each test opens a page of its own, prepares what the script will find there, runs
 * one script and then reads the recorded storage, classes, attributes and layer or sends events to
 * the listeners. What a script reads while it starts has to be in place before `run`; changes of
 * the system's theme, timers and events come after it.
 */
import { createContext, runInContext } from 'node:vm';
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { startupParts } from './startup.ts';

// The scripts run as the page gets them, in a small page of our own.
const parts = startupParts();

type Listener = (event: Record<string, unknown>) => void;

/**
 * The collections made here are shared by both sides: the script changes them through the page's
 * objects, and the test reads the same ones from what is returned.
 */
function openPage({ stored = {}, width = 1280, dark = false, path = '/' } = {}) {
  const storage = new Map<string, string>(Object.entries(stored));
  const classes = new Set<string>();
  const attributes = new Map<string, string>();
  const themeColor = new Map<string, string>();
  const layer = { variant: 'home', style: { display: '' } };
  const listeners: Record<string, Listener> = {};
  const scheme = { matches: dark, change: () => {} };
  let attributeChanged = () => {};

  const page = {
    innerWidth: width,
    location: { pathname: path },
    setTimeout,
    localStorage: {
      getItem: (key: string) => storage.get(key) ?? null,
      setItem: (key: string, value: string) => storage.set(key, value),
      removeItem: (key: string) => storage.delete(key),
    },
    // Every query gets the same answer, whether the system is dark. The getter keeps a result that
    // the script holds on to up to date after `preferDark`. Only the last listener is kept.
    matchMedia: () => ({
      get matches() {
        return scheme.matches;
      },
      addListener: (listener: () => void) => (scheme.change = listener),
    }),
    MutationObserver: class {
      /**
       * Only the callback of the latest observer is kept. `setAttribute` below calls it at once
       * and without records, where a browser would wait and pass a list.
       */
      constructor(callback: () => void) {
        attributeChanged = callback;
      }
      observe() {}
      disconnect() {}
    },
    document: {
      documentElement: {
        classList: {
          add: (name: string) => classes.add(name),
          remove: (name: string) => classes.delete(name),
        },
        hasAttribute: (name: string) => attributes.has(name),
        setAttribute(name: string, value: string) {
          attributes.set(name, value);
          attributeChanged();
        },
      },
      // The copy shares the `style` object with `layer`, so a changed `display` shows there.
      // `variant` is a plain string and has to be written back, whatever the attribute is called.
      // Any other selector gets the element that records the theme colour.
      querySelector: (selector: string) =>
        selector === '.tn-preboot'
          ? { ...layer, setAttribute: (_: string, value: string) => (layer.variant = value) }
          : { setAttribute: (name: string, value: string) => themeColor.set(name, value) },
      addEventListener: (name: string, listener: Listener) => (listeners[name] = listener),
    },
  };
  // The page is its own `window` and `self`, so that a global and a property of `window` are the
  // same thing, as in a browser.
  const context = createContext(Object.assign(page, { window: page, self: page }));
  return {
    storage,
    classes,
    attributes,
    layer,
    run: (script: string) => runInContext(parts[script], context),
    evaluate: (code: string) => runInContext(code, context),
    themeColor: () => themeColor.get('content'),
    preferDark(prefers: boolean) {
      scheme.matches = prefers;
      scheme.change();
    },
    /** Whether the page kept the event from its usual effect. */
    prevents(name: string, event: Record<string, unknown>) {
      // The script must have added a listener for this name, or the call throws. Fields of the
      // given event win over the two set here.
      const preventDefault = vi.fn();
      listeners[name]({ cancelable: true, preventDefault, ...event });
      return preventDefault.mock.calls.length > 0;
    },
  };
}

describe('the theme of the first frame', () => {
  test.each([
    ['nothing, in a light system', {}, false, 'system', 'light', '#ffffff'],
    ['nothing, in a dark system', {}, true, 'system', 'dark', '#171717'],
    ['the light theme', { 'tn.theme': 'light' }, true, 'light', 'light', '#ffffff'],
    ['the old name of the key', { theme: 'light' }, true, 'light', 'light', '#ffffff'],
    ['both names', { theme: 'light', 'tn.theme': 'dark' }, false, 'dark', 'dark', '#171717'],
    ['a retired theme', { 'tn.theme': 'midnight' }, false, 'dark', 'dark', '#171717'],
  ])('with %s stored', (_, stored, dark, choice, applied, color) => {
    const page = openPage({ stored: stored as Record<string, string>, dark });
    page.run('theme');
    // The whole storage is compared, so the old key has to be gone as well: `theme: light` beside
    // `tn.theme: dark` leaves just `tn.theme: dark`.
    expect([...page.storage]).toEqual([['tn.theme', choice]]);
    expect([...page.classes]).toEqual([applied]);
    expect(page.themeColor()).toBe(color);
  });

  test('follows the system, but only while that is the choice', () => {
    const page = openPage();
    page.run('theme');
    page.preferDark(true);
    expect([...page.classes]).toEqual(['dark']);
    // Written straight into the storage, so no event tells the script. It has to read the choice
    // again when the system changes, or the page would turn light.
    page.storage.set('tn.theme', 'dark');
    page.preferDark(false);
    expect([...page.classes]).toEqual(['dark']);
  });
});

// The two widths on either side of the border: 767 is the last mobile one, 768 the first for a
// desktop.
test.each([
  [767, 'wx-mobile-mode'],
  [768, 'tn-desktop-mode'],
])('a window of %i px starts in %s', (width, mode) => {
  const page = openPage({ width });
  page.run('visualMode');
  expect([...page.classes]).toEqual([mode]);
});

test.each([
  ['wheel', { ctrlKey: true }, true],
  ['wheel', {}, false],
  ['touchmove', { touches: [1, 2] }, true],
  ['touchmove', { touches: [1] }, false],
  ['keydown', { key: '+', ctrlKey: true }, true],
  ['keydown', { key: '0', metaKey: true }, true],
  ['keydown', { key: '+', ctrlKey: true, altKey: true }, false],
  ['keydown', { key: '+' }, false],
  ['keydown', { key: 'k', ctrlKey: true }, false],
])('zooming by %s %j is held back: %s', (name, event, prevented) => {
  const page = openPage();
  page.run('zoomLock');
  expect(page.prevents(name, event)).toBe(prevented);
});

test('a second tap within 300 ms does not zoom', () => {
  const page = openPage();
  // The context has a `Date` of its own, which this spy doesn't reach. Ours is therefore handed in
  // before the script runs.
  const now = vi.spyOn(Date, 'now');
  page.evaluate('Date = undefined');
  page.evaluate('(date) => { Date = date }')(Date);
  page.run('zoomLock');
  // The gaps are 299 and 300 ms, so the limit itself no longer counts as a second tap. All taps
  // hit the same point, which leaves time as the only difference.
  const taps = [1000, 1299, 1599].map((time) => {
    now.mockReturnValue(time);
    return page.prevents('touchend', { changedTouches: [{ clientX: 9, clientY: 9 }] });
  });
  // Restored before the check, so that a failure doesn't leave the clock standing for later tests.
  now.mockRestore();
  expect(taps).toEqual([false, true, false]);
});

describe('the boot scene', () => {
  // `openPage` takes the `setTimeout` of the moment, so the fake one has to be there first. Vitest
  // calls the returned function after each test.
  beforeEach(() => {
    vi.useFakeTimers();
    return () => vi.useRealTimers();
  });

  test.each([
    ['/dialogue/c1', 'dialogue'],
    ['/dialogue', 'home'],
    ['/exam', 'exam'],
    ['/homework/h1', 'exam'],
    ['/examples', 'home'],
  ])('at %s is that of %s', (path, variant) => {
    const page = openPage({ path });
    page.run('bootLayer');
    expect(page.layer.variant).toBe(variant);
  });

  test('goes once the client is there, and after 15 s in any case', () => {
    const [booted, stuck] = [openPage(), openPage()];
    booted.run('bootLayer');
    stuck.run('bootLayer');
    vi.advanceTimersByTime(2000);
    // This goes through the page's `setAttribute`, and so calls the observer that the script has
    // made in this page alone.
    booted.evaluate('document.documentElement.setAttribute("data-tn-booted", "1")');
    vi.advanceTimersByTime(400);
    expect(booted.layer.style.display).toBe('none');
    // 2000 + 400 + 12,500 makes 14,900 ms, just short of the limit. The 500 ms below lead to
    // 15,400, past it.
    vi.advanceTimersByTime(12_500);
    expect(stuck.attributes.has('data-tn-booted')).toBe(false);
    vi.advanceTimersByTime(500);
    expect(stuck.layer.style.display).toBe('none');
  });
});

describe('an old web view', () => {
  /** Takes the facility away first, then compares with what today's engine answers. */
  test.each([
    ['Object.fromEntries', '[Object.fromEntries([["a", 1], ["b", 2]])]'],
    ['Array.prototype.at', '[[1, 2, 3].at(-1), [1].at(5), [1, 2].at(0.9)]'],
    ['Array.prototype.flat', '[[1, [2, [3]], , 4].flat(), [1, [2, [3]]].flat(Infinity)]'],
    ['Array.prototype.flatMap', '[[1, 2].flatMap((n) => [n, [n]])]'],
    [
      'String.prototype.replaceAll',
      '["a.b.c".replaceAll(".", "-"), "aXbx".replaceAll(/x/gi, "$&!"), "aa".replaceAll("a", () => "$&")]',
    ],
    ['Object.hasOwn', '[Object.hasOwn({ a: 1 }, "a"), Object.hasOwn({}, "toString")]'],
  ])('gets %s', (name, code) => {
    // Each page has built-in objects of its own, so what is deleted here is still there for the
    // other tests and for the test runner.
    const page = openPage();
    const expected = JSON.stringify(page.evaluate(code));
    page.evaluate(`delete ${name}`);
    // Proves that the facility is really gone. Otherwise the engine would be compared with itself.
    expect(() => page.evaluate(code)).toThrow();
    page.run('legacyBootstrap');
    expect(JSON.stringify(page.evaluate(code))).toBe(expected);
    // A method added to `Array.prototype` by plain assignment would turn up as a key in every
    // `for…in` over an array. The loop's value stays undefined only if nothing does.
    expect(page.evaluate('for (const key in []) key')).toBeUndefined();
  });

  test('refuses to replace all of a pattern that finds one', () => {
    const page = openPage();
    page.evaluate('delete String.prototype.replaceAll');
    page.run('legacyBootstrap');
    // Today's engines throw here too: a pattern without the `g` flag would find only the first
    // match.
    expect(() => page.evaluate('"aa".replaceAll(/a/, "b")')).toThrow(/global/);
  });

  test('keeps the bridge object that the shell has put there', () => {
    const page = openPage();
    // The object is there before the script runs, and its `triggerEvent` must come through
    // unchanged.
    page.evaluate('androidBridge = {}; Capacitor = { Plugins: {}, triggerEvent: "own" }');
    page.run('legacyBootstrap');
    expect(page.evaluate('Capacitor.triggerEvent')).toBe('own');
  });
});
