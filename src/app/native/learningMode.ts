/*
 * Brings back the stored learning mode by taking the screen lock and the portrait lock together.
 * If either is refused, it gives up both, turns the stored setting off and records which one
 * failed.
 */
import { recordNativeAuditEvent } from '#app/native/auditLog.ts';
import {
  getNativePreference,
  lockNativeOrientation,
  setNativePreference,
  unlockNativeOrientation,
} from '#app/native/bridge.ts';
import { acquireNativeKeepAwake, releaseNativeKeepAwake } from '#app/native/keepAwake.ts';

/** Keeps the screen awake during an exam, and where the phone is set to learning alone. */
export const NATIVE_KEEP_AWAKE_OWNER_LEARNING_MODE = 'learning-mode';

const PREFERENCE = 'settings.nativeLearningMode';

/** Awake and upright, or neither of them. */
export async function restoreNativeLearningMode(): Promise<boolean> {
  if ((await getNativePreference(PREFERENCE)) !== 'true') return false;
  // Refusals become false here, so both outcomes are known before anything is undone.
  const [keepAwakeEnabled, orientationLocked] = await Promise.all([
    acquireNativeKeepAwake(NATIVE_KEEP_AWAKE_OWNER_LEARNING_MODE).catch(() => false),
    lockNativeOrientation('portrait').catch(() => false),
  ]);
  if (keepAwakeEnabled && orientationLocked) return true;

  // One failing step does not stop the others. With the preference at 'false', the next restore
  // returns at once and does not try again.
  await Promise.allSettled([
    releaseNativeKeepAwake(NATIVE_KEEP_AWAKE_OWNER_LEARNING_MODE),
    unlockNativeOrientation(),
    setNativePreference(PREFERENCE, 'false'),
    recordNativeAuditEvent('native_learning_mode_restore_failed', {
      keepAwakeEnabled,
      orientationLocked,
    }),
  ]);
  return false;
}
