/*
 * Runs all the seeders in one fixed order inside a single call to the store.
 */
import { hashPassword } from '../base/passwords.ts';
import type { Platform } from '../platform.ts';
import { seedChats } from './chats.ts';
import { seedClassrooms, seedClasswork } from './classrooms.ts';
import { seedExams } from './exams.ts';
import { seedHouse } from './house.ts';
import { seedLibrary } from './library.ts';
import { seedArchivedChats, seedMistakes } from './mistakes.ts';
import { seedMoments } from './moments.ts';
import { seedPeople } from './people.ts';
import { seedProjects, seedStudy } from './projects.ts';
import { seedSafety, seedSchools } from './school.ts';

/** What a fresh service starts with: all of it, or nothing when it is cut off. */
export async function seed(platform: Platform) {
  // Hashing has to be awaited, so it is done before the function below, which runs without a
  // pause.
  const password = await hashPassword(platform.options.demoPassword);
  platform.store.together(() => {
    // People come first, because later steps look them up by id or name.
    seedPeople(platform, password);
    seedSchools(platform);
    seedSafety(platform);
    seedClassrooms(platform);
    seedHouse(platform);
    seedLibrary(platform);
    seedChats(platform);
    seedMistakes(platform);
    seedProjects(platform);
    seedStudy(platform);
    // Needs the notebooks from seedMistakes.
    seedArchivedChats(platform);
    seedExams(platform);
    // Needs the rooms and members from seedClassrooms.
    seedClasswork(platform);
    seedMoments(platform);
  });
}
