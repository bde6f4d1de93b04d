import { resolve } from 'node:path';
import { run } from '../run.ts';

const SOURCE = resolve(import.meta.dirname, 'bare');
const SITE = resolve(import.meta.dirname, '../../node_modules/.cache/bare/site');

/** Builds the least that the same framework can be. Answers the folder that it is served from. */
export async function buildBarePage() {
  if (await run('vite', ['build', '--logLevel', 'error'], { cwd: SOURCE, held: true }))
    throw new Error('The bare page could not be built.');
  return SITE;
}
