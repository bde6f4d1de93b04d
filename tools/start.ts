/** `npm start`: the whole of Tarnis on one address. */
import { buildFormerWhenNeeded, buildWhenNeeded } from './build.ts';
import { endWithNpm } from './endWithNpm.ts';

endWithNpm();
await buildWhenNeeded().catch(({ message }: Error) => {
  console.error(message);
  process.exit(1);
});
await import('../service/main.ts');

// Nobody waits for the client of old phones, nor for the processor because of it.
buildFormerWhenNeeded('--aside').catch(({ message }: Error) => console.error(message));
