import { derived, get } from 'svelte/store';
import { momentsStore } from '#community/momentsStore.ts';

/** Whom a moment can be for: everybody met so far. */
export const contacts = derived(momentsStore, ({ users, currentUser }) =>
  users.filter(({ id }) => id !== currentUser.id),
);

/** Who has met nobody yet, meets the authors of the newest moments. */
export async function meetPeople() {
  if (get(contacts).length) return;
  await momentsStore.loadFeed(true).catch(() => {});
}
