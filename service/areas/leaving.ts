import { endOtherSessions } from '../base/sessions.ts';
import type { Platform } from '../platform.ts';
import type { Person } from '../records.ts';
import { removeChat } from './chats.ts';

/** Nobody could open the administration again. */
export function isLastAdministrator(platform: Platform, { id }: Person) {
  const administrators = platform.people.all({ role: 'admin', login_enabled: true });
  return administrators.length === 1 && administrators[0].id === id;
}

/** Removes a person with everything that was theirs alone. */
export function removePerson(platform: Platform, id: string) {
  const { chats, folders, resources, contents, people } = platform;
  platform.store.together(() => {
    endOtherSessions(platform, id);
    for (const chat of chats.all({ owner: id })) removeChat(platform, chat);
    for (const folder of folders.all({ owner: id })) folders.delete(folder.id);
    for (const resource of resources.all({ owner: id })) {
      resources.delete(resource.id);
      contents.delete(resource.id);
    }
    contents.delete(`picture:${id}`);
    people.delete(id);
  });
}
