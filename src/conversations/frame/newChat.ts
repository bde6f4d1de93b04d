import { get } from 'svelte/store';
import { selectedFolder, showSidebar, temporaryChatEnabled, user } from '#app/stores.ts';
import { mustChatTemporarily } from '#app/temporaryChat.ts';

/** What every new chat begins with. The way to it is the caller's, as a rule a link to "/". */
export function prepareNewChat() {
  selectedFolder.set(null);
  temporaryChatEnabled.set(mustChatTemporarily(get(user)));
}

/** The same from the column, which then gives way to the chat. */
export function startNewChat() {
  prepareNewChat();
  showSidebar.set(false);
}
