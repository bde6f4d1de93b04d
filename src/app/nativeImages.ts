/*
 * Swaps the addresses of images and inline backgrounds for those that `resolveNativeImageSource`
 * gives. A first scan takes what the page holds, an observer what is added or changed later, and
 * an error listener the images that fail. The state lies in the data attributes of each element:
 * the address it was asked to show, the one written instead, and whether a retry was made.
 */
import { on } from 'svelte/events';
import { DEFAULT_AVATAR_PATH, IMAGE_UNAVAILABLE_PATH } from '#api/origin.ts';
import { forgetImages, needsToken, resolveNativeImageSource } from '#app/imageSources.ts';

/** A place in the page that shows a picture, and the marks that tell what it was asked to show. */
interface Place {
  original: string;
  applied: string;
  read: (element: HTMLElement) => string;
  write: (element: HTMLElement, address: string) => void;
}

const SOURCE: Place = {
  original: 'tarnisNativeOriginalSrc',
  applied: 'tarnisNativeAppliedSrc',
  read: (image) => image.getAttribute('src') ?? '',
  write: (image, address) => image.setAttribute('src', address),
};

const BACKGROUND: Place = {
  original: 'tarnisNativeOriginalBgSrc',
  applied: 'tarnisNativeAppliedBgSrc',
  read: ({ style }) => /url\(\s*(["']?)(.*?)\1\s*\)/.exec(style.backgroundImage)?.[2] ?? '',
  write: ({ style }, address) => {
    style.backgroundImage = `url("${address}")`;
  },
};

/** What the page has already: there is nothing to fetch. */
const HELD = /^(blob|data):/i;

const RETRIES = 'tarnisNativeRetries';

const FALLBACKS: [kind: RegExp, path: string][] = [
  [/\/people\/[^/]+\/profile\/image/i, DEFAULT_AVATAR_PATH],
  [/\/tarnis\/platform\/v2\/assistants\/model\/profile\/image/i, '/static/tarnis-mark.png'],
  [/\/tarnis\/platform\/v2\/resources\/[^/]+\/content/i, IMAGE_UNAVAILABLE_PATH],
  [/\/tarnis\/platform\/v2\/learning\/moments\/images\/[^/]+\/content/i, IMAGE_UNAVAILABLE_PATH],
];

async function apply(element: HTMLElement, place: Place) {
  const { dataset } = element;
  const shown = place.read(element);
  // Tells a new request from the address written here. When '/a.png' has become 'blob:x', that
  // write wakes the observer again: 'blob:x' is not new, so '/a.png' is resolved once more, and if
  // 'blob:x' comes back, nothing is written and the circle ends.
  const isNew = shown && shown !== dataset[place.applied] && !shown.startsWith('blob:');
  const wanted = isNew ? shown : (dataset[place.original] ?? shown);
  if (!wanted || HELD.test(wanted)) return;
  // Another picture is wanted now, which has a retry of its own.
  if (dataset[place.original] && dataset[place.original] !== wanted) {
    delete dataset[place.applied];
    delete dataset[RETRIES];
  }

  const address = await resolveNativeImageSource(wanted);
  // The element may have been given another picture during the wait, and a late answer must not
  // replace it.
  const overtaken = place.read(element) !== shown;
  if (!address || overtaken || address === dataset[place.applied]) return;
  dataset[place.original] = wanted;
  dataset[place.applied] = address;
  place.write(element, address);
}

function applyTo(element: Element) {
  if (element instanceof HTMLImageElement) void apply(element, SOURCE);
  if (element instanceof HTMLElement && element.style.backgroundImage)
    void apply(element, BACKGROUND);
}

function scan(root: Element) {
  // The query below finds descendants only, not the root itself.
  applyTo(root);
  for (const element of root.querySelectorAll('img[src], [style*="background-image"]'))
    applyTo(element);
}

/** A picture that fails is fetched once more; then a stand-in of its kind takes its place. */
function mend(event: Event) {
  const image = event.target;
  if (!(image instanceof HTMLImageElement)) return;
  const { dataset } = image;
  if (!Number(dataset[RETRIES])) {
    // Until that has failed, too, its component must not put another picture in its place.
    if (!HELD.test(dataset[SOURCE.original] ?? SOURCE.read(image))) event.stopPropagation();
    dataset[RETRIES] = '1';
    // With this mark left, `apply` would stop when the same address comes back, and nothing would
    // load again.
    delete dataset[SOURCE.applied];
    return void apply(image, SOURCE);
  }
  const source = dataset[SOURCE.original] ?? SOURCE.read(image);
  const path = FALLBACKS.find(([kind]) => kind.test(source))?.[1];
  // `image.src` reads as an absolute address, so the path has to be one for the comparison.
  const address = path && new URL(path, location.href).href;
  if (address && address !== image.src) image.src = address;
}

let uninstall: (() => void) | undefined;

/** Where pictures need the token: shows those that the service protects wherever the page asks for one. */
export function installNativeImageSources(): () => void {
  if (!needsToken() || typeof document === 'undefined') return () => {};
  if (uninstall) return uninstall;

  const observer = new MutationObserver((changes) => {
    for (const { type, target, addedNodes } of changes) {
      if (type === 'attributes') applyTo(target as Element);
      for (const node of addedNodes) if (node instanceof Element) scan(node);
    }
  });
  // Error events of images don't bubble, so the document hears them only while capturing, which is
  // also before the image's own listeners.
  const stopMending = on(document, 'error', mend, { capture: true });
  scan(document.documentElement);
  observer.observe(document.body, {
    childList: true,
    subtree: true,
    attributeFilter: ['src', 'style'],
  });
  uninstall = () => {
    stopMending();
    observer.disconnect();
    forgetImages();
    uninstall = undefined;
  };
  return uninstall;
}
