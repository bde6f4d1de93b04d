/*
 * Sets the defaults for all routes, rendering in the browser only, and loads the texts a page
 * needs. Chats wait for their own texts, other pages for all, and pages shown at once for none.
 */
import { browser } from '$app/env';
import { askAhead } from '#app/layouts/bootChain.ts';
import { isChatRoute, isShownAtOnce } from '#app/layouts/paths.ts';
import { loadAllTexts, loadChatTexts } from '#locales/i18n.ts';
import type { LayoutLoad } from './$types.js';

export const ssr = false;
export const prerender = false;
export const trailingSlash = 'ignore';

/** Runs while the code of the page is loading. */
export const load: LayoutLoad = async ({ url }) => {
  if (browser) askAhead();
  if (isShownAtOnce(url.pathname)) return;
  await (isChatRoute(url.pathname) ? loadChatTexts() : loadAllTexts());
};
