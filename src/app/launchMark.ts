import { sessionStore } from '#base/browserStorage.ts';

const KEY = 'tn.launched';

/** True once in each run of the app: a page that loads anew has followed its launch link already. */
export function isFirstLoad(): boolean {
  if (sessionStore.read(KEY)) return false;
  return sessionStore.write(KEY, '1');
}

/** Empties the tab for the next person, who must not land on the link that opened the app for the last one. */
export function clearTabStorage() {
  const mark = sessionStore.read(KEY);
  sessionStore.clear();
  if (mark) sessionStore.write(KEY, mark);
}
