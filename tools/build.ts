import { existsSync, globSync, statSync } from 'node:fs';
import { run } from './run.ts';

const INPUTS = ['src/**', 'public/**', 'tools/**', 'vite.config.ts', 'package-lock.json'];

const changedAt = (file: string) => statSync(file).mtimeMs;

/** Builds the client unless the built one is newer than everything it is made of. */
export async function buildWhenNeeded() {
  const built = existsSync('build/index.html') ? changedAt('build/index.html') : 0;
  if (built && globSync(INPUTS).every((file) => changedAt(file) <= built)) return;
  console.log('Building the client …');
  const code = await run('vite', ['build', '--logLevel', 'warn'], { quiet: true });
  if (code) throw new Error('The client could not be built. That takes 2 GB of free memory.');
}

/** Adds the client for browsers of former years, in a process of its own, unless today's has it beside it. */
export async function buildFormerWhenNeeded(...options: '--aside'[]) {
  if (existsSync('build/_tarnis/former/page.js')) return;
  if (await run('node', ['tools/former/build.ts', ...options], { quiet: true }))
    throw new Error('The client for browsers of former years could not be built.');
}
