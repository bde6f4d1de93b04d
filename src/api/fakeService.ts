import { vi } from 'vitest';

interface Call {
  method: string;
  url: string;
  headers: Record<string, string>;
  body?: string | FormData;
  credentials?: string;
  keepalive?: boolean;
}

/** Plays the service in a test: gives the answers in turn and keeps what it was asked. */
export function fakeService(...answers: unknown[]): Call[] {
  const calls: Call[] = [];
  vi.stubGlobal('fetch', async (url: string, call: Omit<Call, 'url'>) => {
    calls.push({ ...call, url: url.replace(/^.*\/platform\/v2/, '') });
    const answer = answers.shift();
    if (answer instanceof Error) throw answer;
    return answer instanceof Response ? answer : Response.json(answer);
  });
  return calls;
}

/** Stands in for the browser's storage; only what the client itself uses. */
export function fakeStorage(name: 'localStorage' | 'sessionStorage', entries = {}) {
  const storage = Object.create({
    getItem: (key: string) => storage[key] ?? null,
    setItem: (key: string, value: string) => void (storage[key] = value),
    removeItem: (key: string) => delete storage[key],
    clear: () => Object.keys(storage).forEach((key) => delete storage[key]),
  });
  vi.stubGlobal(name, Object.assign(storage, entries));
  return storage as Record<string, string>;
}
