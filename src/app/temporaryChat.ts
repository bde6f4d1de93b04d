import { get } from 'svelte/store';
import { goto } from '$app/navigation';
import type { SessionUser } from '#api/session.ts';
import { settings, temporaryChatEnabled, user, windowToolbarChat } from '#app/stores.ts';
import { asRecord } from '#base/records.ts';

type Person = SessionUser | null | undefined;

const rights = (person: Person) => asRecord(person?.access?.conversation);

/** Every new chat of this person is temporary. This rule wins over all others. */
export function mustChatTemporarily(person: Person): boolean {
  return person?.role !== 'admin' && rights(person).force_private_sessions === true;
}

/** The person may choose a temporary chat; so everyone may who isn't expressly kept from it. */
export function mayChatTemporarily(person: Person): boolean {
  return person?.role === 'admin' || rights(person).private_sessions !== false;
}

/** Another mode for the next chat, by the person's own choice. */
export function switchTemporaryMode() {
  const isOn = get(temporaryChatEnabled);
  // Remembered as a wish: the next new chat doesn't follow their default.
  const isOff = get(settings).temporaryChatByDefault ? null : false;
  temporaryChatEnabled.set(mustChatTemporarily(get(user)) || !isOn || isOff);
  const chat = get(windowToolbarChat);
  if (chat) chat.onModeChange();
  else void goto(newChatAddress());
}

/** Reloaded there, the chat is as temporary as it was. */
export const newChatAddress = () => (get(temporaryChatEnabled) ? '/?temporary-chat=true' : '/');
