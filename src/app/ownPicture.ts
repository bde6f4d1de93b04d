import { derived } from 'svelte/store';
import { PLATFORM_API_BASE } from '#api/origin.ts';
import { user } from '#app/stores.ts';

/**
 * The person's own picture, wherever it is kept. Its address changes with the picture, and with the name
 * that may be drawn on it: browsers keep what they have seen.
 */
export const ownPicture = derived(user, (person) => {
  const { id, name = '', profile_image_url = '' } = person ?? {};
  const looks = new URLSearchParams({ name, picture: profile_image_url.slice(-48) });
  return `${PLATFORM_API_BASE}/people/${id}/profile/image?${looks}`;
});
