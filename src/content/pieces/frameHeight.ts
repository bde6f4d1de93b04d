import type { Attachment } from 'svelte/attachments';
import { on } from 'svelte/events';

/** Gives a frame the height of its page, where that page can be read; others keep theirs. */
export const fitFrameHeight: Attachment<HTMLIFrameElement> = (frame) =>
  on(frame, 'load', () => {
    const height = frame.contentDocument?.body?.scrollHeight;
    if (height) frame.style.height = `${height + 20}px`;
  });
