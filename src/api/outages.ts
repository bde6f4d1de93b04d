import { Failure } from '#api/failure.ts';
import { wait } from '#base/idle.ts';

/** For one of many: what got no answer because the connection is gone is sent again once it is back. */
export async function throughOutages<Answer>(send: () => Promise<Answer>): Promise<Answer> {
  try {
    return await send();
  } catch (failure) {
    const gotNoAnswer = failure instanceof Failure && !failure.status;
    if (!gotNoAnswer || navigator.onLine !== false) throw failure;
    await new Promise((back) => addEventListener('online', back, { once: true }));
    await wait(1000);
    return throughOutages(send);
  }
}
