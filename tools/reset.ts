/** `npm run reset` deletes everything stored: the next start begins with fresh demo data. */
import { existsSync, globSync, rmdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { takeFolder, whyNoStart } from '../service/base/folder.ts';

const OWN = ['vault.key', '{tarnis.db,service.lock}{,-journal,-shm,-wal}'];

const folder = process.env.TARNIS_DATA ?? '.data';
// `npm run dev` has its own within, one for each port.
const live = globSync('dev-+([0-9])/', { cwd: folder });
const folders = [...live.map((own) => join(folder, own)), folder];
try {
  for (const used of folders) if (existsSync(join(used, 'service.lock'))) takeFolder(used).close();
} catch (error) {
  console.error(whyNoStart(error, folder, ''));
  process.exit(1);
}
for (const used of folders) {
  for (const name of globSync(OWN, { cwd: used })) rmSync(join(used, name));
  try {
    rmdirSync(used);
  } catch {
    // Whatever else lies there, such as a back-up, is not ours.
  }
}
console.log(`Removed what was stored in ${folder}`);
