/** Client with live reload and the local service beside it, on one address: `PORT=5173 npm run dev`. */
import { spawn } from 'node:child_process';
import { createServer } from 'vite';
import { endWithNpm } from './endWithNpm.ts';

const port = Number(process.env.PORT ?? 5173);
const servicePort = port + 1000;
// Set before createServer below, which loads the configuration in this same process. With port
// 5173 the service gets 6173.
process.env.TARNIS_SERVICE_PORT = String(servicePort);
process.env.TARNIS_CACHE ??= `dev-${port}`;

const service = spawn(process.execPath, ['--watch', 'service/main.ts'], {
  stdio: 'inherit',
  env: {
    ...process.env,
    PORT: String(servicePort),
    TARNIS_DATA: process.env.TARNIS_DATA ?? `.data/dev-${port}`,
    TARNIS_CONTROL: process.env.TARNIS_CONTROL ?? '1',
  },
});
/**
 * Leaving by process.exit() alone would not end the service.
 */
const stop = () => {
  service.kill();
  process.exit();
};
process.on('SIGINT', stop);
process.on('SIGTERM', stop);
endWithNpm();

/**
 * With strictPort a taken port is an error; otherwise Vite would try the next one, no longer 1000
 * below the service.
 */
const server = await createServer({ server: { port, strictPort: true, host: '127.0.0.1' } });
await server.listen();
server.printUrls();
