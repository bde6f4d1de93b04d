import { writable } from 'svelte/store';
import { getUserSettings, updateUserSettings } from '#api/people.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { onSessionEnd } from '#app/endSession.ts';
import type { UserSettings } from '#app/settingsRecord.ts';
import { settings } from '#app/stores.ts';
import { wait } from '#base/idle.ts';
import { readStoredSettings, unwrapSettings } from '#settings/storedSettings.ts';

/** New values for some settings, or how to find them from the ones that hold. */
export type Change = UserSettings | ((current: UserSettings) => UserSettings);

/** What the person has changed and the service doesn't hold yet. */
let unsaved: Change[] = [];
/** Another one after each sign-out. */
let session = {};

const apply = (record: UserSettings, change: Change): UserSettings => ({
  ...record,
  ...(typeof change === 'function' ? change(record) : change),
});

/** Whether `settings` shows what the service holds, and not only what this device remembers. */
export const settingsKnown = writable(false);

/** What the service holds; null when its session has ended meanwhile. */
async function readRecord(token = readSessionToken()): Promise<UserSettings | null> {
  const asked = session;
  const record = unwrapSettings(await getUserSettings(token));
  return asked === session ? record : null;
}

const LONGEST_WAIT = 3000;

let lastStep: Promise<unknown> = Promise.resolve();

/** Reading and saving take turns, so that none of them meets a record that another is changing. */
function inTurn<Result>(step: () => Promise<Result>): Promise<Result> {
  const turn = lastStep.then(step, step);
  lastStep = turn;
  return turn;
}

/** Shows the copy on this device at once, then what the service keeps. */
export function loadUserSettings(): Promise<void> {
  const show = (record: UserSettings | null) => {
    if (record && Object.keys(record).length) settings.set(unsaved.reduce(apply, record));
  };
  show(readStoredSettings());
  return inTurn(async () => {
    const record = await readRecord();
    show(record);
    if (record) settingsKnown.set(true);
  });
}

/**
 * Changes settings: on screen at once, then on the service. Each name is replaced whole. The service
 * takes only whole records, so the change is laid over the one it holds now: what another device has
 * changed meanwhile stays. Fails when it could not be saved; the next save then carries it along.
 * Answers false when the person has left before it was saved.
 *
 * What `first` does comes before the saving. Whether it fails or takes its time, the change is saved.
 */
export function saveSettings(change: Change, first?: () => Promise<unknown>): Promise<boolean> {
  const own = session;
  settings.update((current) => apply(current, change));
  unsaved.push(change);
  return inTurn(async () => {
    // An earlier turn may have taken this change along.
    if (unsaved.length && first) await Promise.race([first().catch(() => {}), wait(LONGEST_WAIT)]);
    if (unsaved.length) await saveAll();
    return own === session;
  });
}

async function saveAll() {
  // While two accounts become one, the token changes: what was read from one is not written to the other.
  const token = readSessionToken();
  const record = await readRecord(token);
  if (!record) return;
  const sent = [...unsaved];
  await updateUserSettings(token, { ui: sent.reduce(apply, record) });
  unsaved = unsaved.filter((change) => !sent.includes(change));
}

onSessionEnd(() => {
  session = {};
  unsaved = [];
  settings.set({});
  settingsKnown.set(false);
});
