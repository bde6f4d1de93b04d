/** `npm start`: the whole of Tarnis on one address. */
import { buildFormerWhenNeeded, buildWhenNeeded } from './build.ts';

// Whoever ends npm ends the shell between it and us, which passes no signal on.
if (process.env.npm_lifecycle_event) {
  const shell = process.ppid;
  const watch = setInterval(() => {
    if (process.ppid === shell) return;
    clearInterval(watch);
    process.kill(process.pid, 'SIGTERM');
  }, 250).unref();
}

await buildWhenNeeded();
await import('../service/main.ts');

// Nobody waits for the client of old phones, nor for the processor because of it.
buildFormerWhenNeeded('--aside').catch(({ message }: Error) => console.error(message));
