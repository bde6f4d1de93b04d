import { sessionStore } from '#base/browserStorage.ts';

/** How the pages look with the longest texts that people write, and with nothing at all. */
export type DevDataMode = 'demo' | 'worst' | 'empty';

const KEY = 'tn.dev-data-mode';

/** `npm run dev` leads here; everybody else comes to another host. */
export const isDeveloperHost = globalThis.location?.hostname === '127.0.0.1';

const isOther = (mode: unknown): mode is DevDataMode => mode === 'worst' || mode === 'empty';

/** Stays for as long as the tab. An address may name another mode. */
export function devDataMode(): DevDataMode {
  if (!isDeveloperHost) return 'demo';
  const asked = new URLSearchParams(location.search).get('data');
  if (isOther(asked)) sessionStore.write(KEY, asked);
  const mode = isOther(asked) ? asked : sessionStore.read(KEY);
  return isOther(mode) ? mode : 'demo';
}

export function setDevDataMode(mode: DevDataMode) {
  const address = new URL(location.href);
  if (mode === 'demo') {
    address.searchParams.delete('data');
    sessionStore.remove(KEY);
  } else {
    address.searchParams.set('data', mode);
    sessionStore.write(KEY, mode);
  }
  history.replaceState(history.state, '', address);
  location.reload();
}

export const loadDevSamples = () => import('#app/devSamples.ts');
