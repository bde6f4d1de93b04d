import { placesOf } from '../people/places.ts';
import type { Platform } from '../platform.ts';
import { type Person, PERSON_FACTS, type PersonFacts } from '../records.ts';
import { classroomsOf, mayTeach, participantsOf, teachesStudent } from './classrooms.ts';
import { maySchool } from './rights.ts';
import { permissionsOf } from './templates.ts';

/** Whether somebody answers for a person, in a school or a class: they may read the address, too. */
export const answersFor = (platform: Platform, person: Person, id: string) =>
  person.role === 'admin' ||
  person.id === id ||
  placesOf(platform, id).some(
    (place) => !place.moved_on && maySchool(platform, person, 'class.member.manage', place),
  ) ||
  teachesStudent(platform, person, id);

/** The classes of somebody, as far as the person belongs to the same school. */
export function sharedClasses(platform: Platform, person: Person, id: string) {
  const schools = new Set(placesOf(platform, person.id).map(({ school_id }) => school_id));
  const ids = placesOf(platform, id)
    .filter(({ school_id }) => person.role === 'admin' || schools.has(school_id))
    .map(({ class_id }) => class_id);
  return [...new Set(ids)].flatMap((class_id) => {
    const found = class_id && platform.schoolClasses.get(class_id);
    return found ? [{ name: found.name }] : [];
  });
}

/** Whom a person finds by a part of the name: people of their own schools, and those whom they answer for. */
export function findByName(platform: Platform, person: Person, words: string): PersonFacts[] {
  const { memberships, people } = platform;
  const near = new Set<string>();
  const theirs = new Set([person.id]);
  for (const place of placesOf(platform, person.id)) {
    const { school_id, class_id } = place;
    const circle = class_id ? { school_id, class_id } : { school_id };
    const runs = permissionsOf(place).includes('class.member.manage');
    for (const { user_id } of memberships.all({ ...circle, status: 'active' })) {
      near.add(user_id);
      if (runs) theirs.add(user_id);
    }
  }
  for (const room of classroomsOf(platform, person)) {
    if (!mayTeach(platform, person, room)) continue;
    for (const { user_id } of participantsOf(platform, room)) theirs.add(user_id);
  }
  const wanted = words.trim().toLowerCase();
  const holds = (text: string) => text.toLowerCase().includes(wanted);
  return people
    .brief([...near.union(theirs)], PERSON_FACTS)
    .filter(({ id, name, email, login_enabled }) => {
      return login_enabled && (holds(name) || (theirs.has(id) && holds(email)));
    });
}
