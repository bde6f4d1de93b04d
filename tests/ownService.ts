/*
 * Starts the service as a child process, learns its address from the first thing it prints, and
 * can kill it and start it again. The address outlives the process, and with it the port, so open
 * pages find the service where it was.
 */
import { spawn, type ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { resolve } from 'node:path';

/** A service for one test alone, which can be struck down and started again with what it had stored. */
export class OwnService {
  address = '';
  #data: string;
  #settings: NodeJS.ProcessEnv;
  #process!: ChildProcess;

  constructor(data: string, settings: NodeJS.ProcessEnv = {}) {
    this.#data = data;
    this.#settings = settings;
  }

  async start() {
    // The first time the address is empty, so the port is 0 and the system chooses one; later
    // starts reuse it. The settings come last and win over the values above.
    this.#process = spawn(process.execPath, ['service/main.ts'], {
      cwd: resolve(import.meta.dirname, '..'),
      stdio: ['ignore', 'pipe', 'inherit'],
      env: {
        ...process.env,
        PORT: new URL(this.address || 'http://localhost:0').port,
        TARNIS_DATA: this.#data,
        TARNIS_CONTROL: '1',
        ...this.#settings,
      },
    });
    // The first output has to contain the address; until it comes, nobody can call the service.
    const [greeting] = await once(this.#process.stdout!, 'data');
    this.address = /http:\S+/.exec(String(greeting))![0];
  }

  async strikeDown() {
    // SIGKILL can't be caught, so the service gets no chance to store anything on its way out.
    this.#process.kill('SIGKILL');
    // Only after the exit is the port free for the next start.
    await once(this.#process, 'exit');
  }
}
