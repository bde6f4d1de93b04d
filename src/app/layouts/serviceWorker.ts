import type { AppConfig } from '#api/session.ts';
import { isNativeShell } from '#app/native/platform.ts';

/** The shell brings its own copy of the client; a worker could only answer with an older one. */
async function removeWorkers(workers: ServiceWorkerContainer) {
  const registrations = await workers.getRegistrations();
  await Promise.allSettled(registrations.map((registration) => registration.update()));
  await Promise.all(registrations.map((registration) => registration.unregister()));
  if (!('caches' in window)) return;
  const names = await caches.keys();
  await Promise.all(names.map((name) => caches.delete(name)));
}

/** In a browser: the script that clears up after earlier releases. */
export async function syncServiceWorker(config?: AppConfig) {
  const workers = navigator.serviceWorker;
  if (!workers) return;
  try {
    if (isNativeShell()) await removeWorkers(workers);
    else if (location.protocol.startsWith('http') && config?.capabilities?.service_worker !== false)
      await workers.register('/service-worker.js', { scope: '/' });
  } catch {
    // The client works without it.
  }
}
