import { get } from 'svelte/store';
import { STORAGE_KEYS } from '#app/storageKeys.ts';
import { user } from '#app/stores.ts';
import { sessionStore } from '#base/browserStorage.ts';
import { isRecord, parseJson } from '#base/records.ts';
import type { TreeChanges } from '#chat/record/treeChanges.ts';

/**
 * What the service doesn't have yet of a chat. This tab keeps it until it is saved: a reload may
 * come first.
 */
const keyOf = (name: string) => `${STORAGE_KEYS.unsaved}-${name}`;

const NEW = 'new-';
/** A chat that the service has never seen has no id. */
export const nameNewChat = () => NEW + crypto.randomUUID();

/** New chats that the last page of this tab could not save. */
const leftBehind = sessionStore
  .keys()
  .filter((key) => key.startsWith(keyOf(NEW)))
  .map((key) => key.slice(keyOf('').length));

export const takeLeftBehind = (): string | undefined => leftBehind.pop();

export function keepUnsaved(name: string, changes: TreeChanges) {
  // Whoever uses this tab next finds nothing of a person who has signed out.
  if (get(user)) sessionStore.write(keyOf(name), JSON.stringify(changes));
}

export function readUnsaved(name: string): TreeChanges | null {
  const changes = parseJson(sessionStore.read(keyOf(name)) ?? '', null);
  return isRecord(changes) && isRecord(changes.messages)
    ? (changes as unknown as TreeChanges)
    : null;
}

export const forgetUnsaved = (name: string) => sessionStore.remove(keyOf(name));
