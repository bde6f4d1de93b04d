import { spawn } from 'node:child_process';

interface Options {
  env?: NodeJS.ProcessEnv;
  /** Shows only what the command warns about. */
  quiet?: boolean;
}

/** Runs one of the project's commands with its output shown, and gives its exit code. */
export function run(command: string, args: string[], { env, quiet }: Options = {}) {
  return new Promise<number>((resolve, reject) => {
    const child = spawn(command, args, {
      stdio: ['inherit', quiet ? 'ignore' : 'inherit', 'inherit'],
      env: { ...process.env, ...env },
    });
    child.on('error', reject);
    child.on('exit', (code) => resolve(code ?? 1));
  });
}
