import { endOtherSessions } from '../base/sessions.ts';
import type { Platform } from '../platform.ts';
import type { Person } from '../records.ts';
import { removeChat } from './chats.ts';

/** Nobody could open the administration again. */
export function isLastAdministrator(platform: Platform, { id }: Person) {
  const administrators = platform.people.all({ role: 'admin', login_enabled: true });
  return administrators.length === 1 && administrators[0].id === id;
}

/** Gives everything that one person wrote and built to another. */
export function inherit(platform: Platform, from: string, to: string) {
  const { chats, sharedChats, folders, resources, models, notices } = platform;
  for (const owned of [chats, sharedChats, folders, resources, models, notices]) {
    for (const { id } of owned.all({ owner: from })) owned.change(id, { owner: to });
  }
}

/** Removes a person with everything that was theirs alone; what they built for all stays. */
export function removePerson(platform: Platform, id: string) {
  const { chats, folders, resources, notices, contents, people } = platform;
  platform.store.together(() => {
    endOtherSessions(platform, id);
    for (const chat of chats.all({ owner: id })) removeChat(platform, chat);
    for (const resource of resources.all({ owner: id })) contents.delete(resource.id);
    for (const owned of [folders, resources, notices]) {
      for (const record of owned.all({ owner: id })) owned.delete(record.id);
    }
    contents.delete(`picture:${id}`);
    people.delete(id);
  });
}
