import { NOTICE_SOUND_PATH } from '#api/origin.ts';
import { playingNotificationSound } from '#app/stores.ts';

/** Plays the notice sound once, by the phone where it can. It never fails. */
export async function playNotificationSound() {
  playingNotificationSound.set(true);
  const played = await import('#app/native/bridge.ts')
    .then((bridge) => bridge.playNativeNotificationSound())
    .catch(() => false);
  // Browsers refuse sounds until the person has touched the page.
  if (!played) await new Audio(NOTICE_SOUND_PATH).play().catch(() => {});
  // The toast about the same answer must not sound over it.
  setTimeout(() => playingNotificationSound.set(false), 1000);
}
