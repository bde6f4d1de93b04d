import { localStore } from '#base/browserStorage.ts';

/** Read at every call, so that a developer can switch it in the running page. */
const isDebugging = () => localStore.read('tarnis_debug') === '1';

const printDebug = console.debug.bind(console);
let installed = false;

/** Keeps log, debug and info lines out of people's consoles. Warnings and errors always print. */
export function installConsoleGate() {
  if (installed || typeof window === 'undefined') return;
  installed = true;
  for (const level of ['log', 'debug', 'info'] as const) {
    const print = console[level].bind(console);
    console[level] = (...values: unknown[]) => {
      if (isDebugging()) print(...values);
    };
  }
}

export function debugLog(...values: unknown[]) {
  if (isDebugging()) printDebug(...values);
}
