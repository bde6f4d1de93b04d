import { get } from 'svelte/store';
import { selectedFolder, showSidebar, temporaryChatEnabled, user } from '#app/stores.ts';
import { mustChatTemporarily } from '#app/temporaryChat.ts';

/** What the next chat begins with. The way to it is the caller's, as a rule a link to "/". */
export function startNewChat() {
  selectedFolder.set(null);
  temporaryChatEnabled.set(mustChatTemporarily(get(user)));
  showSidebar.set(false);
}
