import { isGone } from '#api/failure.ts';
import { ChatSession } from '#chat/session/chatSession.svelte.ts';
import { liveChats } from '#chat/session/liveChat.svelte.ts';
import { isNewChat, leftBehind } from '#chat/session/unsavedChats.ts';

/** Sends what pages that are gone could not save, whatever page is open now. */
export async function sendLeftBehind() {
  for (const name of await leftBehind())
    await (liveChats.get(name)?.restoreUnsaved(name) ?? send(name));
}

async function send(name: string) {
  let chat = unseen(isNewChat(name) ? '' : name);
  // A stored chat takes it up when it is read. Of one that was deleted, what is new begins another.
  if (chat.id && !(await chat.load()) && isGone(chat.loadError)) chat = unseen();
  if (!chat.id) await chat.restoreUnsaved(name);
  await chat.saves.settled();
}

function unseen(id = '') {
  const chat = new ChatSession({ id });
  // Nobody is waiting for it here.
  chat.saves.told = true;
  return chat;
}
