/*
 * Decides what becomes of a person's things when they go. One function recognises the last
 * administrator, one hands records to a new owner, and one removes a person inside a single store
 * transaction. The removal depends on its order: private knowledge bases go before the files are
 * looked at, because the bases that remain decide which files must stay.
 */
import { endOtherSessions } from '../base/sessions.ts';
import type { Platform } from '../platform.ts';
import type { Person } from '../records.ts';
import { removeChat } from './chats.ts';

/** Nobody could open the administration again. */
export function isLastAdministrator(platform: Platform, { id }: Person) {
  // Administrators whose login is disabled do not count: of two administrators with one disabled,
  // the other is the last.
  const administrators = platform.people.all({ role: 'admin', login_enabled: true });
  return administrators.length === 1 && administrators[0].id === id;
}

/** Gives everything that one person wrote and built to another. */
export function inherit(platform: Platform, from: string, to: string) {
  const { chats, sharedChats, folders, resources, models, notices } = platform;
  for (const owned of [chats, sharedChats, folders, resources, models, notices]) {
    // Only the owner changes. Ids stay the same, so contents stored under a resource id are still
    // found.
    for (const { id } of owned.all({ owner: from })) owned.change(id, { owner: to });
  }
}

/**
 * Removes a person with everything that was theirs alone; what they built for all stays. Either all of
 * it goes or nothing.
 */
export function removePerson(platform: Platform, id: string) {
  const { chats, folders, resources, notices, contents, people } = platform;
  const { knowledgeBases, models, memberships, parentBindings, schoolProfiles } = platform;
  platform.store.together(() => {
    endOtherSessions(platform, id);
    for (const chat of chats.all({ owner: id })) removeChat(platform, chat);
    for (const built of [knowledgeBases, models]) {
      // Null means open to everybody. Any rule at all counts as private, even one that names other
      // readers.
      const isPrivate = ({ access_control }: { access_control: unknown }) =>
        access_control !== null;
      for (const record of built.all({ owner: id }).filter(isPrivate)) built.delete(record.id);
    }
    // Collected after the private bases are gone. A file that was only in such a base is deleted
    // below, while one that a remaining base lists is kept, whoever owns that base.
    const inUse = new Set(knowledgeBases.all().flatMap(({ file_ids }) => file_ids));
    for (const resource of resources.all({ owner: id })) {
      if (inUse.has(resource.id)) continue;
      contents.delete(resource.id);
      resources.delete(resource.id);
    }
    for (const owned of [folders, notices]) {
      for (const record of owned.all({ owner: id })) owned.delete(record.id);
    }
    for (const place of [memberships, schoolProfiles]) {
      for (const record of place.all({ user_id: id })) place.delete(record.id);
    }
    for (const side of ['parent_user_id', 'student_user_id'] as const) {
      for (const binding of parentBindings.all({ [side]: id })) parentBindings.delete(binding.id);
    }
    contents.delete(`picture:${id}`);
    people.delete(id);
  });
}
