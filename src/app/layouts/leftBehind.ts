import { on } from 'svelte/events';
import { get } from 'svelte/store';
import { beforeSessionEnd } from '#app/endSession.ts';
import { storeOf, UNSAVED_CHAT } from '#app/personalStore.ts';
import { user } from '#app/stores.ts';

/** The page that opens goes first: it may show what was left behind. */
const FIRST = 5000;
const EVERY = 30_000;

let sending: Promise<void> | undefined;

/** Has chats sent that an earlier page could not save. Only where there are any does it load anything. */
function send() {
  const names = storeOf(get(user)?.id).names();
  if (!names.some((name) => name.startsWith(UNSAVED_CHAT))) return;
  sending ??= import('#chat/session/sendLeftBehind.ts')
    .then(({ sendLeftBehind }) => sendLeftBehind())
    .catch(() => {})
    .finally(() => (sending = undefined));
  return sending;
}

export function watchLeftBehind(): () => void {
  const first = setTimeout(send, FIRST);
  const timer = setInterval(send, EVERY);
  const stops = [on(window, 'online', () => void send()), beforeSessionEnd(send)];
  return () => {
    clearTimeout(first);
    clearInterval(timer);
    for (const stop of stops) stop();
  };
}
