import type { Platform } from '../platform.ts';
import { seedChats } from './chats.ts';
import { seedHouse } from './house.ts';
import { seedLibrary } from './library.ts';
import { seedPeople } from './people.ts';
import { seedSchools } from './school.ts';

/** What a fresh service starts with. */
export async function seed(platform: Platform) {
  await seedPeople(platform);
  platform.store.together(() => {
    seedSchools(platform);
    seedHouse(platform);
    seedLibrary(platform);
    seedChats(platform);
  });
}
