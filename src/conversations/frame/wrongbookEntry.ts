/*
 * Keeps the wrongbook link pointing at the first entry of the person's list. Where the feature
 * isn't offered, or the list is empty or can't be read, the route is the one built without a
 * wrongbook, and the end of a session brings that one back.
 */
import { get, writable } from 'svelte/store';
import { getWrongbookRoute, listWrongbooks } from '#api/wrongbook.ts';
import { onSessionEnd } from '#app/endSession.ts';
import { config } from '#app/stores.ts';
import { latest } from '#base/latest.ts';

/** The person's first wrongbook; the list of them until it is known. */
export const wrongbookRoute = writable(getWrongbookRoute());

const readFirst = latest(() => listWrongbooks().catch(() => []));

export async function resolveWrongbookRoute() {
  const isOffered = get(config)?.capabilities?.wrongbook === true;
  const wrongbooks = isOffered ? await readFirst() : [];
  // A failed read arrives as [] and still sets the route. No value at all leaves the route as it
  // is.
  if (wrongbooks) wrongbookRoute.set(getWrongbookRoute(wrongbooks[0]));
}

onSessionEnd(() => {
  readFirst.cancel();
  wrongbookRoute.set(getWrongbookRoute());
});
