import { preloadCode } from '$app/navigation';
import { match } from '$app/paths';
import { isNativeShell } from '#app/native/platform.ts';
import { runWhenIdle } from '#base/idle.ts';

/** The pages that most people open next. */
const ROUTES = [
  '/(app)/wrongbook',
  '/(app)/wrongbook/[id]',
  '/(app)/edu',
  '/(app)/mobile/me',
  '/(app)/knowledge',
  '/(app)/classroom',
  '/(app)/exam',
  '/(app)/practice',
] as const;
type Route = (typeof ROUTES)[number];
const AFTER = 12_000;
const IDLE_WITHIN = 8000;

interface Connection {
  saveData?: boolean;
  effectiveType?: string;
}

/** Small windows of a browser, slow lines and people who save data load a page's code when they open it. */
export function canPrefetchRoutes(): boolean {
  const { connection } = navigator as { connection?: Connection };
  const isSlow = /^(slow-2g|2g|3g)$/.test(connection?.effectiveType ?? '');
  return (isNativeShell() || innerWidth >= 1024) && !connection?.saveData && !isSlow;
}

/** A page that a phone's tab leads to opens also while the line is cut. */
export async function preloadPage(href: string) {
  const place = await match(href);
  if (place) await preloadCode(place.id);
}

/** Loads the code of one page after the other, each in an idle moment. Returns how to call it off. */
export function scheduleRoutePrefetch(): () => void {
  let stop = () => clearTimeout(timer);
  const timer = setTimeout(() => {
    if (document.visibilityState === 'visible') next([...ROUTES]);
  }, AFTER);

  function next([route, ...others]: Route[]) {
    if (!route) return;
    stop = runWhenIdle(() => {
      if (!canPrefetchRoutes()) return;
      void preloadCode(route).catch(() => {});
      next(others);
    }, IDLE_WITHIN);
  }
  return () => stop();
}
