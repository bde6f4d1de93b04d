import { untrack } from 'svelte';

/** A word that begins with "#" or "@" while somebody writes it. */
export interface TriggerWord {
  char: string;
  query: string;
  from: number;
  to: number;
}

interface TriggerText {
  /** Where the word stands on the screen. */
  place(): { left: number; top: number; bottom: number };
  /** Takes the word out of the text: something was chosen in its place. */
  remove(): void;
  /** Nothing is wanted beside this word. */
  close(): void;
}

/** What an editor and the list beside such a word know of each other. */
export class TriggerMenu {
  readonly chars: string[];
  #word = $state.raw<TriggerWord | null>(null);
  text: TriggerText | null = null;
  /** The list, while there is one to choose from: true when the key was for it. */
  answerKey: ((event: KeyboardEvent) => boolean) | null = null;

  constructor(chars: string[]) {
    this.chars = chars;
  }

  get word() {
    return this.#word;
  }
  /** A text that loses the focus because it goes away says so while the page is being drawn. */
  set word(word) {
    untrack(() => (this.#word = word));
  }

  connect(text: TriggerText) {
    this.text = text;
  }
}
