import { resolve } from 'node:path';
import { createService } from '../../service/app.ts';
import type { Options } from '../../service/platform.ts';
import { buildWhenNeeded } from '../build.ts';

/** The built client as people get it, with a service of its own that keeps nothing. */
export async function startClient(options: Partial<Options> = {}) {
  await buildWhenNeeded();
  const client = resolve(import.meta.dirname, '../../build');
  const { listen, platform, close } = await createService({ client, ...options });
  return { address: await listen(0), platform, close };
}
