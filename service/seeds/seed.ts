import type { Platform } from '../platform.ts';
import { seedPeople } from './people.ts';

/** What a fresh service starts with. */
export async function seed(platform: Platform) {
  await seedPeople(platform);
}
