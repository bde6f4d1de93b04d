import { on } from 'svelte/events';
import { goto } from '$app/navigation';
import { isServedElsewhere } from '#api/origin.ts';
import { toInAppPath } from '#app/inAppPath.ts';
import { isNativeShell } from '#app/native/platform.ts';
import { pressEscape, topmostLayer } from '#app/viewportOverlays.ts';

interface ShellPage extends Window {
  /** The shell sends its events only while somebody listens. */
  __tarnisNativeShellReady?: boolean;
  __tarnisLastNativeUrlTarget?: string | null;
}

const detailOf = (event: Event) => (event as CustomEvent<Record<string, unknown> | null>).detail;

/** A tapped notification leads to its chat. */
function openChat(event: Event) {
  const chatId = detailOf(event)?.chatId;
  if (chatId) void goto(`/dialogue/${encodeURIComponent(String(chatId))}`);
}

function openUrl(event: Event) {
  const target = toInAppPath(detailOf(event)?.url);
  (window as ShellPage).__tarnisLastNativeUrlTarget = target;
  // Where the way leads on from there, that is the page's business.
  if (target) goto(target).catch(() => location.assign(target));
}

/** The phone's back button closes what lies on top; with nothing open the shell goes back itself. */
function closeTopmost(event: Event) {
  if (!topmostLayer()) return;
  event.preventDefault();
  pressEscape();
}

/** What brings pictures the token, where there is no cookie for them. The first ones wait for it. */
export const loadImages = () =>
  isNativeShell() || isServedElsewhere ? import('#app/nativeImages.ts') : undefined;

export function listenToShell(): () => void {
  const page = window as ShellPage;
  const stops = [
    on(window, 'tarnis:native-notification-action', openChat),
    on(window, 'tarnis:native-url-open', openUrl),
    on(window, 'tarnis:native-back', closeTopmost),
  ];
  page.__tarnisNativeShellReady = true;
  let hasLeft = false;
  const keep = (stop: () => void) => (hasLeft ? stop() : stops.push(stop));
  void loadImages()?.then((images) => keep(images.installNativeImageSources()));
  if (isNativeShell())
    void import('#app/native/start.ts').then((shell) => shell.initializeNativeShell()).then(keep);
  return () => {
    hasLeft = true;
    for (const stop of stops) stop();
    page.__tarnisNativeShellReady = false;
  };
}
