import { localStore } from '#base/browserStorage.ts';
import { asRecord, parseJson } from '#base/records.ts';
import { digestOf } from '#base/text.ts';

interface Attempt {
  name: string;
  until: number;
}

const KEY = 'tn.attempts';
/** How long the same words are the same attempt: as long as the service knows what it has made of one. */
export const A_DAY = 86_400_000;
/** Or, where people say the same again on purpose, as long as they may still wait for an answer. */
export const MINUTES = 600_000;
// Only this page knows them where the browser stores nothing.
let unanswered: Record<string, Attempt> = {};

function keep(change: (attempts: Record<string, Attempt>) => void) {
  const stored = asRecord(parseJson(localStore.read(KEY), unanswered)) as typeof unanswered;
  const recent = Object.entries(stored).filter(([, { until }]) => until > Date.now());
  const attempts = Object.fromEntries(recent);
  change(attempts);
  const isEmpty = !Object.keys(attempts).length;
  if (isEmpty) localStore.remove(KEY);
  // What is stored is remembered nowhere else: another tab may end it.
  unanswered = isEmpty || localStore.write(KEY, JSON.stringify(attempts)) ? {} : attempts;
}

/**
 * Gives what is sent a name that it keeps until the service has answered. When the answer gets lost and
 * the person tries again, in this page or after a reload, the service knows the name and makes nothing twice.
 */
export async function sendNamed<Answer>(
  address: string,
  body: unknown,
  send: (headers: Record<string, string>) => Promise<Answer>,
  lasts = A_DAY,
): Promise<Answer> {
  const words = body instanceof FormData ? [...body].map(describe) : body;
  const key = `${address} ${digestOf(JSON.stringify(words) ?? '')}`;
  let name = '';
  keep((attempts) => {
    attempts[key] ??= {
      name: `${Date.now()}-${Math.random().toString(36).slice(2)}`,
      until: Date.now() + lasts,
    };
    name = attempts[key].name;
  });
  const end = () => keep((attempts) => delete attempts[key]);
  try {
    const answer = await send({ 'Idempotency-Key': name });
    end();
    return answer;
  } catch (failure) {
    // Beyond 499 somebody on the way may have spoken in the service's place.
    const { status } = asRecord(failure);
    if (typeof status === 'number' && status > 0 && status < 500) end();
    throw failure;
  }
}

const describe = ([name, value]: [string, FormDataEntryValue]) =>
  typeof value === 'string'
    ? [name, value]
    : [name, value.name, value.size, value.type, value.lastModified];
