/**
 * What is still to come: until it exists, nothing shows the way there and no key answers for it.
 *
 * A page comes with its file: a route that has only its `+page.ts` says what will be there. Whoever
 * writes the `+page.svelte` beside it has opened every way to it.
 */
const PAGES = new Set(
  Object.keys(import.meta.glob('/src/routes/**/+page.svelte')).map((file) =>
    routeOf(file.slice('/src/routes'.length, -'/+page.svelte'.length)),
  ),
);

/** All else. Whoever builds one takes it out of this list. */
const COMING = ['attachFile', 'addPrompt', 'talkToModel'];

/** Shortcuts that open a page. */
const LEADS_TO: Record<string, string> = { openSettings: '/settings/[tab]' };

/** A page is asked for by its route, "/wrongbook/[id]". */
export function isBuilt(destination: string): boolean {
  const target = LEADS_TO[destination] ?? destination;
  return target.startsWith('/') ? PAGES.has(routeOf(target)) : !COMING.includes(target);
}

/** Folders in brackets group routes and are no part of the address. */
function routeOf(id: string): string {
  return id.replace(/\/\(\w+\)/g, '') || '/';
}
