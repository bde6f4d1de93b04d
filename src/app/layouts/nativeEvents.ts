import { on } from 'svelte/events';
import { goto } from '$app/navigation';
import { toInAppPath } from '#app/inAppPath.ts';
import { isNativeShell } from '#app/native/platform.ts';
import { topmostLayer } from '#app/viewportOverlays.ts';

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

const isAt = (path: string) => location.pathname + location.search + location.hash === path;

function openUrl(event: Event) {
  const target = toInAppPath(detailOf(event)?.url);
  (window as ShellPage).__tarnisLastNativeUrlTarget = target;
  if (!target) return;
  const loadPage = () => location.assign(target);
  goto(target).catch(loadPage);
  // A client that cannot navigate now, because it is still starting, gets there by a full load.
  setTimeout(() => isAt(target) || loadPage(), 750);
}

/** The phone's back button closes what lies on top; with nothing open the shell goes back itself. */
function closeTopmost(event: Event) {
  if (!topmostLayer()) return;
  event.preventDefault();
  const escape = { key: 'Escape', code: 'Escape', bubbles: true, cancelable: true };
  document.dispatchEvent(new KeyboardEvent('keydown', escape));
}

export function listenToShell(): () => void {
  const page = window as ShellPage;
  const stops = [
    on(window, 'tarnis:native-notification-action', openChat),
    on(window, 'tarnis:native-url-open', openUrl),
    on(window, 'tarnis:native-back', closeTopmost),
  ];
  page.__tarnisNativeShellReady = true;
  if (isNativeShell())
    void import('#app/nativeImages.ts').then(({ installNativeImageSources }) =>
      stops.push(installNativeImageSources()),
    );
  return () => {
    for (const stop of stops) stop();
    page.__tarnisNativeShellReady = false;
  };
}
