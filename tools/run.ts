import { spawn } from 'node:child_process';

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
    const child = spawn(command, args, {
      stdio: held
        ? ['ignore', 'pipe', 'pipe']
        : ['inherit', quiet ? 'ignore' : 'inherit', 'inherit'],
      cwd,
      env: { ...process.env, ...env },
    });
    const output: Buffer[] = [];
    for (const stream of [child.stdout, child.stderr])
      stream?.on('data', (piece) => output.push(piece));
    child.on('error', reject);
    child.on('close', (code) => {
      process.stderr.write(Buffer.concat(output));
      resolve(code ?? 1);
    });
  });
}
