import { on } from 'svelte/events';
import { readable } from 'svelte/store';
import { onSessionEnd } from '#app/endSession.ts';
import { localStore } from '#base/browserStorage.ts';

const KEY = 'tarnis.wrongbook.newArchiveCount';

/** Sent to the window whenever the number changes, with `count` in its detail. */
export const WRONGBOOK_NOTICE_EVENT = 'tarnis:wrongbook-notice-changed';

/** How many chats have come into wrongbooks since the person last looked there. */
export function readWrongbookNoticeCount(): number {
  const count = Math.floor(Number(localStore.read(KEY)));
  return Number.isFinite(count) && count > 0 ? count : 0;
}

export const incrementWrongbookNoticeCount = (by = 1) => keep(readWrongbookNoticeCount() + by);
export const clearWrongbookNoticeCount = () => keep(0);
onSessionEnd(clearWrongbookNoticeCount);

function keep(count: number) {
  if (count) localStore.write(KEY, String(count));
  else localStore.remove(KEY);
  window.dispatchEvent(new CustomEvent(WRONGBOOK_NOTICE_EVENT, { detail: { count } }));
}

/** The same number as it changes, in other windows too. */
export const wrongbookNoticeCount = readable(0, (set) => {
  const update = () => set(readWrongbookNoticeCount());
  update();
  const ends = [on(window, WRONGBOOK_NOTICE_EVENT, update), on(window, 'storage', update)];
  return () => ends.forEach((end) => end());
});
