import type { Platform } from '../platform.ts';
import type { Membership, Person } from '../records.ts';

/** Who works at a school; the others learn there, or did. */
export const isStaff = (role: string) => !['student', 'alumni'].includes(role);

/** Where a person has a place now; one that was ended counts no more. */
export const placesOf = ({ memberships }: Platform, user_id: string) =>
  memberships.all({ user_id, status: 'active' });

/** Whether a person works at a school, whichever it is. */
export const teaches = (platform: Platform, { id, role }: Person) =>
  role === 'admin' || placesOf(platform, id).some((place) => isStaff(place.role));

/** The class that somebody is in now: when the lists of a new school year come in, that of the last may still stand. */
export const newestClass = (places: Membership[]) =>
  places
    .filter(({ class_id }) => class_id)
    .toSorted((one, other) => (other.created_at ?? 0) - (one.created_at ?? 0))
    .at(0)?.class_id ?? null;
