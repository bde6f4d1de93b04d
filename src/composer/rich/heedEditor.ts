import type { Editor } from '@tiptap/core';
import { createSubscriber } from 'svelte/reactivity';

const EVENTS = ['transaction', 'focus', 'blur'] as const;

/**
 * The editor stays the same object whatever it holds. Whoever calls the function that this gives, and
 * then reads from the editor, reads again after each change.
 */
export const heedEditor = (editor: Editor | null) =>
  createSubscriber((update) => {
    for (const event of EVENTS) editor?.on(event, update);
    return () => EVENTS.forEach((event) => editor?.off(event, update));
  });
