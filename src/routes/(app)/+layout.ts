import { readSessionToken } from '#api/sessionToken.ts';
import { loadDesk } from '#app/layouts/desk.ts';
import { isChatRoute } from '#app/layouts/paths.ts';
import { loadAhead, settingsLoaded } from '#app/layouts/sharedLoads.ts';
import { isMobileWidth } from '#app/viewportMode.ts';
import { wait } from '#base/idle.ts';
import { preloadMessageInput } from '#composer/preloadMessageInput.ts';
import type { LayoutLoad } from './$types.js';

/** The first page appears at once, not piece by piece: what it begins with is there before it is drawn. */
export const load: LayoutLoad = async ({ url, untrack }) => {
  const path = untrack(() => url.pathname);
  const parts: Promise<unknown>[] = [];
  if (readSessionToken()) {
    loadAhead(path);
    // Mostly the answer has just come. If not, the frame waits for it, with a skeleton.
    parts.push(Promise.race([settingsLoaded(), wait(100)]));
  }
  if (isChatRoute(path)) parts.push(preloadMessageInput());
  if (!isMobileWidth(innerWidth, null)) parts.push(loadDesk());
  // The places for them try again, and say what is wrong.
  await Promise.allSettled(parts);
};
