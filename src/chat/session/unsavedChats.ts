import { get } from 'svelte/store';
import { storeOf, UNSAVED_CHAT } from '#app/personalStore.ts';
import { user } from '#app/stores.ts';
import { isRecord, parseJson } from '#base/records.ts';
import type { TreeChanges } from '#chat/record/treeChanges.ts';
import type { ChatParams, ComposerFile } from '#chat/types.ts';

/**
 * What the service doesn't have yet of a chat. The device keeps it until it is saved, whatever becomes
 * of the tab or the session.
 */
export interface Unsaved {
  changes: TreeChanges;
  models: string[];
  params: ChatParams;
  files: ComposerFile[];
  folderId?: string;
}

const NEW = 'new-';
/** A chat that the service has never seen has no id. */
export const nameNewChat = () => NEW + crypto.randomUUID();
export const isNewChat = (name: string) => name.startsWith(NEW);

const store = () => storeOf(get(user)?.id);

/** Pages that change the same chat keep an entry each, so that none overwrites what another could not save. */
const entryOf = (name: string, writer: string) => `${UNSAVED_CHAT}${name}/${writer}`;
const chatOf = (key: string) => key.slice(UNSAVED_CHAT.length).split('/')[0];
const entries = (name?: string) =>
  store()
    .names()
    .filter((key) => key.startsWith(UNSAVED_CHAT) && (name === undefined || chatOf(key) === name));

/** The entries that this page looks after, by chat. */
const own = new Map<string, string[]>();

/** Chats whose changes this device has no room for: they would go with the page. */
const homeless = new Set<string>();

export function keepUnsaved(name: string, unsaved: Unsaved) {
  // Nobody's words are kept for nobody.
  if (!get(user)) return;
  const [entry, ...takenOver] = own.get(name) ?? [entryOf(name, page)];
  if (!store().write(entry, JSON.stringify({ ...unsaved, page }))) {
    homeless.add(name);
    return;
  }
  homeless.delete(name);
  takenOver.forEach(store().remove);
  own.set(name, [entry]);
}

/** What this page has kept of the chat is saved. */
export function forgetUnsaved(name: string) {
  homeless.delete(name);
  own.get(name)?.forEach(store().remove);
  own.delete(name);
}

/** For a deletion: calling the answer forgets what any page has kept until now of this chat, or of all. */
export function gatherUnsaved(name?: string): () => void {
  const { remove } = store();
  const gathered = entries(name);
  return () => gathered.forEach(remove);
}

// Each page looks after its own chats. What a page leaves behind is taken over by one other.

const page = crypto.randomUUID();
const lockOf = (name: unknown) => `tarnis.page.${name}`;
const locks = typeof document === 'undefined' ? undefined : navigator.locks;
// Held for as long as the page lives.
void locks?.request(lockOf(page), () => new Promise(() => {}));

if (typeof window !== 'undefined')
  window.addEventListener('beforeunload', (event) => {
    if (homeless.size) event.preventDefault();
  });

/** Runs alone among all pages. Browsers without locks take the chance: the service tells twins apart. */
const alone = <Result>(act: () => Promise<Result>): Promise<Result> =>
  locks ? locks.request('tarnis.unsaved', act) : act();

function read(key: string): (Unsaved & { page: unknown }) | null {
  const unsaved = parseJson(store().read(key), null);
  return isRecord(unsaved) && isRecord(unsaved.changes) && isRecord(unsaved.changes.after)
    ? (unsaved as unknown as Unsaved & { page: unknown })
    : null;
}

/** Tells whether another page that is open looks after something. */
async function othersOpen() {
  const held = new Set((await locks?.query())?.held?.map(({ name }) => name) ?? []);
  return (owner: unknown) => owner !== page && held.has(lockOf(owner));
}

/** The changes of a chat that no other open page looks after. From now on this one does. */
export const takeUnsaved = (name: string): Promise<Unsaved[]> =>
  alone(async () => {
    const isOthers = await othersOpen();
    const taken = entries(name).flatMap((key) => {
      const unsaved = read(key);
      return unsaved && !isOthers(unsaved.page) ? [{ key, unsaved }] : [];
    });
    for (const { key, unsaved } of taken)
      if (unsaved.page !== page) store().write(key, JSON.stringify({ ...unsaved, page }));
    if (taken.length)
      own.set(
        name,
        taken.map(({ key }) => key),
      );
    return taken.map(({ unsaved }) => unsaved);
  });

/** The chats that pages which are gone could not save. */
export async function leftBehind(): Promise<string[]> {
  const keys = entries();
  if (!keys.length) return [];
  const isOthers = await othersOpen();
  const left = keys.filter((key) => {
    const owner = read(key)?.page;
    return owner !== page && !isOthers(owner);
  });
  return [...new Set(left.map(chatOf))];
}
