import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { createServer, type AddressInfo } from 'node:net';
import { onTestFinished, test } from 'vitest';

test('whoever ends npm ends the servers that it has started', async () => {
  const free = createServer().listen(0);
  await once(free, 'listening');
  const { port } = free.address() as AddressInfo;
  free.close();
  const npm = spawn('npm', ['run', 'dev', '--silent'], {
    detached: true,
    stdio: ['ignore', 'pipe', 'inherit'],
    env: { ...process.env, PORT: String(port), TARNIS_DATA: ':memory:' },
  });
  onTestFinished(() => {
    try {
      process.kill(-npm.pid!);
    } catch {
      // As it should be, nobody is left.
    }
  });
  await once(npm.stdout, 'data');
  npm.kill();
  // Each of them holds the output open until it ends.
  await once(npm, 'close');
});
