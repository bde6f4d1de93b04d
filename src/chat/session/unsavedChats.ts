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

/** Chats whose changes this device has no room for: they would go with the page. */
const homeless = new Set<string>();

export function keepUnsaved(name: string, unsaved: Unsaved) {
  // Nobody's words are kept for nobody.
  if (!get(user)) return;
  const isKept = store().write(UNSAVED_CHAT + name, JSON.stringify({ ...unsaved, page }));
  if (isKept) homeless.delete(name);
  else homeless.add(name);
}

export function forgetUnsaved(name: string) {
  homeless.delete(name);
  store().remove(UNSAVED_CHAT + name);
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

function read(name: string): (Unsaved & { page: unknown }) | null {
  const unsaved = parseJson(store().read(UNSAVED_CHAT + name), null);
  return isRecord(unsaved) && isRecord(unsaved.changes) && isRecord(unsaved.changes.after)
    ? (unsaved as unknown as Unsaved & { page: unknown })
    : null;
}

const openPages = async () => new Set((await locks?.query())?.held?.map(({ name }) => name) ?? []);

/** The changes of a chat that no other open page looks after. From now on this one does. */
export const takeUnsaved = (name: string): Promise<Unsaved | null> =>
  alone(async () => {
    const unsaved = read(name);
    const isForeign = unsaved && unsaved.page !== page;
    if (isForeign && (await openPages()).has(lockOf(unsaved.page))) return null;
    if (isForeign) keepUnsaved(name, unsaved);
    return unsaved;
  });

/** The chats that pages which are gone could not save. */
export async function leftBehind(): Promise<string[]> {
  const names = store()
    .names()
    .filter((name) => name.startsWith(UNSAVED_CHAT))
    .map((name) => name.slice(UNSAVED_CHAT.length));
  if (!names.length) return [];
  const open = await openPages();
  return names.filter((name) => {
    const owner = read(name)?.page;
    return owner !== page && !open.has(lockOf(owner));
  });
}
