import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { createService } from './app.ts';
import { whyNoStart } from './base/folder.ts';
import { demoLogins } from './seeds/people.ts';

const client = join(import.meta.dirname, '..', 'build');
const { TARNIS_DATA = join(import.meta.dirname, '..', '.data') } = process.env;
const demoPassword = process.env.TARNIS_DEMO_PASSWORD ?? 'Tarnis2026';

const { PORT = '4180' } = process.env;
const giveUp = (error: unknown): never => {
  console.error(whyNoStart(error, TARNIS_DATA, PORT));
  process.exit(1);
};

const service = await createService({
  data: TARNIS_DATA === ':memory:' ? undefined : TARNIS_DATA,
  client: existsSync(join(client, 'index.html')) ? client : undefined,
  hosts: process.env.TARNIS_HOSTS?.split(',').map((name) => name.trim().toLowerCase()),
  proxy: process.env.TARNIS_PROXY === '1',
  control: process.env.TARNIS_CONTROL === '1',
  demoPassword,
  announce: (line) => console.log(line),
}).catch(giveUp);
const address = await service.listen(PORT.trim() ? Number(PORT) : NaN).catch(giveUp);

const accounts = demoLogins(service.platform).join('\n  ');
const password = process.env.TARNIS_DEMO_PASSWORD ? 'as you set it' : demoPassword;
console.log(`Tarnis: ${address}\n\nDemo accounts, password ${password}:\n  ${accounts}\n`);

for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, () => void service.close().then(() => process.exit()));
}

// Work in the background that fails must not take everybody's service with it.
process.on('unhandledRejection', (error) => console.error(error));
