/** `npm start`: the whole of Tarnis on one address. */
import { buildWhenNeeded } from './build.ts';

await buildWhenNeeded();
await import('../service/main.ts');
