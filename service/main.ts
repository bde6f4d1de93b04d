/*
 * Starts the service as its environment variables say and prints where it listens. A reason from
 * `whyNotForOthers` closes it again before it listens, so nobody can reach it until then. If
 * opening or listening fails, `giveUp` explains why and ends the process with code 1.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { createService } from './app.ts';
import { whyNoStart } from './base/folder.ts';
import { isForOthers } from './base/hosts.ts';
import { demoLogins, PUBLISHED_PASSWORD, whyNotForOthers } from './seeds/people.ts';

const client = join(import.meta.dirname, '..', 'build');
const { TARNIS_DATA = join(import.meta.dirname, '..', '.data') } = process.env;

const { PORT = '4180' } = process.env;
/**
 * Returning `never` keeps the awaited results below free of an undefined case.
 */
const giveUp = (error: unknown): never => {
  console.error(whyNoStart(error, TARNIS_DATA, PORT));
  process.exit(1);
};
/** Names and origins as browsers send them. */
const namesIn = (list = '') =>
  list
    .split(',')
    .map((name) => name.trim().toLowerCase().replace(/\/+$/, ''))
    .filter(Boolean);

/**
 * Switches count only when they are exactly `1`. Without a built `index.html` the service runs
 * with no client.
 */
const service = await createService({
  data: TARNIS_DATA === ':memory:' ? undefined : TARNIS_DATA,
  client: existsSync(join(client, 'index.html')) ? client : undefined,
  hosts: namesIn(process.env.TARNIS_HOSTS),
  origins: namesIn(process.env.TARNIS_ORIGINS),
  proxy: process.env.TARNIS_PROXY === '1',
  control: process.env.TARNIS_CONTROL === '1',
  demoPassword: process.env.TARNIS_DEMO_PASSWORD || PUBLISHED_PASSWORD,
  announce: (line) => console.log(line),
}).catch(giveUp);

const refusal = await whyNotForOthers(service.platform);
if (refusal) {
  console.error(refusal);
  await service.close();
  process.exit(1);
}
/**
 * `Number` turns a blank text into 0, which Node takes as any free port; NaN prevents that.
 */
const address = await service.listen(PORT.trim() ? Number(PORT) : NaN).catch(giveUp);

for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  // With `once`, a second signal meets no handler and ends a process that hangs while closing.
  process.once(signal, () => void service.close().then(() => process.exit()));
}

// Work in the background that fails must not take everybody's service with it.
process.on('unhandledRejection', (error) => console.error(error));

console.log(`Tarnis: ${address}\n\n${await demoLogins(service.platform)}\n`);
if (service.platform.options.control && isForOthers(service.platform.options)) {
  console.warn('TARNIS_CONTROL=1 lets whoever reaches Tarnis sign in as anybody.');
}
