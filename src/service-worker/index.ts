// Earlier releases kept the client in a service worker. This one clears up after them and leaves.
const worker = globalThis as unknown as ServiceWorkerGlobalScope;

worker.addEventListener('install', () => void worker.skipWaiting());

async function leave() {
  const names = await caches.keys().catch(() => []);
  await Promise.allSettled(names.map((name) => caches.delete(name)));
  await worker.registration.unregister();
  const windows = await worker.clients.matchAll({ type: 'window' });
  await Promise.allSettled(windows.map((page) => page.navigate(page.url)));
}

worker.addEventListener('activate', (event) => event.waitUntil(leave()));
