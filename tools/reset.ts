/** `npm run reset`: the next start begins with fresh demo data. */
import { rmSync } from 'node:fs';

const folder = process.env.TARNIS_DATA ?? '.data';
rmSync(folder, { recursive: true, force: true });
console.log(`Removed ${folder}`);
