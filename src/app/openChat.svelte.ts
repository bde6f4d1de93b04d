import { toStore, type Writable } from 'svelte/store';

/**
 * What everyone may know of the chat on screen, and change about it. The page that shows the chat
 * owns it; the stores `chatId`, `chatTitle` and `chatSelectedModels` read and write it there.
 */
export interface OpenChat {
  /** Empty for a new chat. Another id opens another chat. */
  id: string;
  title: string;
  /** An empty id is a place where no model is chosen. */
  selectedModels: string[];
}

let openChat = $state.raw<OpenChat | null>(null);

export function claimOpenChat(chat: OpenChat) {
  openChat = chat;
}

/** A page that goes away after another one has opened its chat changes nothing. */
export function releaseOpenChat(chat: OpenChat) {
  if (openChat === chat) openChat = null;
}

/** Holds nothing itself: without an open chat it reads as `none`, and what is written is dropped. */
function storeOf<Field extends keyof OpenChat>(
  field: Field,
  none: OpenChat[Field],
): Writable<OpenChat[Field]> {
  const read = () => openChat?.[field] ?? none;
  const set = (value: OpenChat[Field]) => {
    if (openChat) openChat[field] = value;
  };
  return {
    // A store for each subscriber: a shared one would tell a new subscriber what the last one heard.
    subscribe: (run) => toStore(read).subscribe(run),
    set,
    update: (change) => set(change(read())),
  };
}

export const chatId = storeOf('id', '');
export const chatTitle = storeOf('title', '');
export const chatSelectedModels = storeOf('selectedModels', ['']);
