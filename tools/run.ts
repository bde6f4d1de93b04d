import { spawn } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { join, resolve } from 'node:path';

const MODULES = resolve(import.meta.dirname, '../node_modules');

/** Packages whose command has a name of its own. */
const PACKAGES: Record<string, string> = {
  cap: '@capacitor/cli',
  playwright: '@playwright/test',
  'svelte-kit': '@sveltejs/kit',
};

/** What to start for a command. That of a package is a script: Windows has no program of its name. */
function programOf(command: string) {
  if (command === 'node') return [process.execPath];
  const folder = join(MODULES, PACKAGES[command] ?? command);
  const about = join(folder, 'package.json');
  const { bin } = existsSync(about) ? JSON.parse(readFileSync(about, 'utf8')) : {};
  const script = typeof bin === 'string' ? bin : bin?.[command];
  return script ? [process.execPath, join(folder, script)] : [command];
}

interface Options {
  env?: NodeJS.ProcessEnv;
  /** Shows only what the command warns about. */
  quiet?: boolean;
  cwd?: string;
  /** Shows the output in one piece at the end: for commands that run side by side. */
  held?: boolean;
}

/** Runs one of the project's commands with its output shown, and gives its exit code. */
export function run(command: string, args: string[], { env, quiet, held, cwd }: Options = {}) {
  return new Promise<number>((resolve, reject) => {
    const [program, ...script] = programOf(command);
    const child = spawn(program, [...script, ...args], {
      stdio: held
        ? ['ignore', 'pipe', 'pipe']
        : ['inherit', quiet ? 'ignore' : 'inherit', 'inherit'],
      cwd,
      env: { ...process.env, ...env },
    });
    const output: Buffer[] = [];
    for (const stream of [child.stdout, child.stderr])
      stream?.on('data', (piece) => output.push(piece));
    // Whoever ends us ends what we have begun.
    const end = () => void child.kill();
    process.once('SIGTERM', end);
    child.on('error', reject);
    child.on('close', (code) => {
      process.off('SIGTERM', end);
      process.stderr.write(Buffer.concat(output));
      resolve(code ?? 1);
    });
  });
}
