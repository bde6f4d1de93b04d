import { on } from 'svelte/events';
import { get } from 'svelte/store';
import { storeOf } from '#app/personalStore.ts';
import { user } from '#app/stores.ts';

/** The page that opens goes first: it may show what was left behind. */
const FIRST = 5000;
const EVERY = 30_000;

let sending: Promise<void> | undefined;

/** Has chats sent that an earlier page could not save. Only where there are any does it load anything. */
function look() {
  if (
    !storeOf(get(user)?.id)
      .names()
      .some((name) => name.startsWith('unsaved-'))
  )
    return;
  sending ??= import('#chat/session/sendLeftBehind.ts')
    .then(({ sendLeftBehind }) => sendLeftBehind())
    .catch(() => {})
    .finally(() => (sending = undefined));
}

export function watchLeftBehind(): () => void {
  const first = setTimeout(look, FIRST);
  const timer = setInterval(look, EVERY);
  const stopListening = on(window, 'online', look);
  return () => {
    clearTimeout(first);
    clearInterval(timer);
    stopListening();
  };
}
