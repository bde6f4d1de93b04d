/** `npm run reset` deletes everything stored: the next start begins with fresh demo data. */
import { globSync, rmSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { takeFolder, whyNoStart } from '../service/base/folder.ts';

const folder = process.env.TARNIS_DATA ?? '.data';
try {
  // `npm run dev` has its own within.
  for (const lock of globSync('{,*/}service.lock', { cwd: folder }))
    takeFolder(join(folder, dirname(lock))).close();
} catch (error) {
  console.error(whyNoStart(error, folder, ''));
  process.exit(1);
}
rmSync(folder, { recursive: true, force: true });
console.log(`Removed ${folder}`);
