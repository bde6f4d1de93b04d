import { on } from 'svelte/events';
import { asRecord } from '#base/records.ts';
import { textOf } from '#chat/record/messageText.ts';

interface Composer {
  /** Puts a text into the composer. */
  write: (text: string) => void;
  /** Sends a text, or what stands in the composer. */
  send: (text?: string) => void;
}

/** Small pages inside an answer may fill the composer, or send: those of our own origin alone. */
export function heedComposerMessages({ write, send }: Composer): () => void {
  return on(window, 'message', ({ origin, data }) => {
    if (origin !== window.origin) return;
    const { type, text } = asRecord(data);
    if (type === 'action:submit') send();
    else if (type === 'input:prompt') write(textOf(text));
    else if (type === 'input:prompt:submit' && text) send(textOf(text));
  });
}
