import { writable } from 'svelte/store';

/** What a person is asked before something happens to a chat. `ChatQuestions.svelte` asks it. */
export interface ChatQuestion {
  about: 'rename' | 'delete' | 'share';
  id: string;
  title: string;
}
export const chatQuestion = writable<ChatQuestion | null>(null);
