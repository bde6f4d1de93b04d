import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { createService } from './app.ts';
import { demoLogins } from './seeds/people.ts';

const client = join(import.meta.dirname, '..', 'build');
const { TARNIS_DATA = join(import.meta.dirname, '..', '.data') } = process.env;
const demoPassword = process.env.TARNIS_DEMO_PASSWORD ?? 'Tarnis2026';

const service = await createService({
  data: TARNIS_DATA === ':memory:' ? undefined : TARNIS_DATA,
  client: existsSync(join(client, 'index.html')) ? client : undefined,
  hosts: process.env.TARNIS_HOSTS?.split(',').map((name) => name.trim().toLowerCase()),
  control: process.env.TARNIS_CONTROL === '1',
  demoPassword,
  announce: (line) => console.log(line),
});
const port = Number(process.env.PORT ?? 4180);
const address = await service.listen(port).catch((error) => {
  console.error(
    error.code === 'EADDRINUSE' ? `Port ${port} is taken. Choose one with PORT.` : error,
  );
  process.exit(1);
});

const accounts = demoLogins(service.platform).join('\n  ');
const password = process.env.TARNIS_DEMO_PASSWORD ? 'as you set it' : demoPassword;
console.log(`Tarnis: ${address}\n\nDemo accounts, password ${password}:\n  ${accounts}\n`);

for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, () => void service.close().then(() => process.exit()));
}
