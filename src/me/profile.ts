import { getMobileMeProfile, type MobileMeProfile } from '#api/people.ts';
import { API_ORIGIN, DEFAULT_AVATAR_PATH, PLATFORM_API_BASE } from '#api/origin.ts';
import { readPageCache, writePageCache } from '#api/pageCache.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { user } from '#app/stores.ts';
import { Answer } from '#base/answer.svelte.ts';

const CACHE = 'mobile-me-profile';

/** The person's profile. It begins as this tab knew it last. */
export function ownProfile(): Answer<MobileMeProfile> {
  const answer = new Answer(async () => {
    const profile = await getMobileMeProfile(readSessionToken());
    writePageCache(CACHE, profile);
    return profile;
  });
  answer.value = readPageCache(CACHE);
  return answer;
}

/** The address of a profile's picture as an image can load it; empty where there is none. */
export function normalizeProfileImageUrl(address = ''): string {
  if (address.startsWith('/')) return API_ORIGIN + address;
  return /^(?:https?:|data:image\/|blob:)/.test(address) ? address : '';
}

export function getProfileImageUrl(profile: MobileMeProfile | null | undefined, userId = '') {
  const own = normalizeProfileImageUrl(profile?.profile_image_url);
  const id = profile?.id || userId;
  if (own) return own;
  return id ? `${PLATFORM_API_BASE}/people/${id}/profile/image` : DEFAULT_AVATAR_PATH;
}

/** After a save the whole application shows the person as they are now. */
export function applyProfileToUser(profile: MobileMeProfile) {
  const { name, nickname, bio, gender, info } = profile;
  writePageCache(CACHE, profile);
  user.update((person) => {
    if (!person) return person;
    return {
      ...person,
      name: name ?? nickname ?? person.name,
      profile_image_url: normalizeProfileImageUrl(
        profile.profile_image_url ?? person.profile_image_url,
      ),
      bio: bio ?? person.bio,
      gender: gender ?? person.gender,
      info: info ?? person.info,
    };
  });
}
