import { STORAGE_KEYS } from '#app/storageKeys.ts';
import { localStore, sessionStore } from '#base/browserStorage.ts';

/** What this device keeps for one person. Whoever else signs in here never comes across it. */
export function storeOf(personId = '') {
  const keyOf = (name: string) => `${STORAGE_KEYS.person}.${personId}.${name}`;
  const names = () =>
    localStore
      .keys()
      .filter((key) => personId && key.startsWith(keyOf('')))
      .map((key) => key.slice(keyOf('').length));
  return {
    names,
    read: (name: string) => (personId ? localStore.read(keyOf(name)) : null),
    write: (name: string, value: string) =>
      Boolean(personId) && localStore.write(keyOf(name), value),
    remove: (name: string) => localStore.remove(keyOf(name)),
    clear: () => names().forEach((name) => localStore.remove(keyOf(name))),
  };
}

/** Whether a key of the local storage holds something of a person who isn't this one. */
export const isOfSomebodyElse = (key: string, personId = '') =>
  key.startsWith(`${STORAGE_KEYS.person}.`) &&
  !(personId && key.startsWith(`${STORAGE_KEYS.person}.${personId}.`));

/** Two accounts have become one: what this device and tab keep for the first is the second's now. */
export function joinPersons(from: string, to: string) {
  const [old, joined] = [storeOf(from), storeOf(to)];
  for (const name of old.names()) {
    if (joined.write(name, old.read(name) ?? '')) old.remove(name);
  }
  if (sessionStore.read(STORAGE_KEYS.person) === from) sessionStore.write(STORAGE_KEYS.person, to);
}

/** Begins the names of chats that the service doesn't have as they are here. */
export const UNSAVED_CHAT = 'unsaved-';

const isDraft = (name: string) => name.startsWith(STORAGE_KEYS.draft);

/** Holds by which name this tab has put the drafts of a person aside. */
const asideKey = (personId: string) => `tn.aside.${personId}`;

/**
 * Reads the drafts of this tab; calling the answer puts them aside until their person comes back. Call it once the tab
 * has been emptied.
 */
export function gatherDrafts(): () => void {
  const personId = sessionStore.read(STORAGE_KEYS.person) ?? '';
  const drafts = sessionStore
    .keys()
    .filter(isDraft)
    .map((key) => [key, sessionStore.read(key) ?? '']);
  return () => {
    // Each tab may have begun a new chat.
    const tab = crypto.randomUUID();
    for (const [key, draft] of drafts) storeOf(personId).write(`${key}#${tab}`, draft);
    if (personId) sessionStore.write(asideKey(personId), tab);
  };
}

/** From now on the tab belongs to this person, who finds the drafts that were put aside. */
export function takeTab(personId: string) {
  const owner = sessionStore.read(STORAGE_KEYS.person);
  if (owner && owner !== personId) {
    gatherDrafts()();
    sessionStore.clear();
  }
  sessionStore.write(STORAGE_KEYS.person, personId);

  const store = storeOf(personId);
  const own = sessionStore.read(asideKey(personId));
  sessionStore.remove(asideKey(personId));
  for (const name of store.names().filter(isDraft)) {
    const [key, tab] = name.split('#');
    // A tab that was open beside this one comes back for its own. What it leaves is found by the next.
    if (own && tab !== own) continue;
    const draft = store.read(name) ?? '';
    const current = sessionStore.read(key);
    // Where something else is being written already, it waits for the next tab.
    if (current !== null && current !== draft) continue;
    if (sessionStore.write(key, draft)) store.remove(name);
  }
}
