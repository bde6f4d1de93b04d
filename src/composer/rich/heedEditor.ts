import type { Editor } from '@tiptap/core';
import { untrack } from 'svelte';
import { createSubscriber } from 'svelte/reactivity';

const EVENTS = ['transaction', 'focus', 'blur'] as const;

/**
 * The editor stays the same object whatever it holds. Whoever calls the function that this gives, and
 * then reads from the editor, reads again after each change.
 */
export const heedEditor = (editor: Editor | null) =>
  createSubscriber((update) => {
    // It also tells of the focus that it loses while the page is being drawn without it.
    const tell = () => untrack(update);
    for (const event of EVENTS) editor?.on(event, tell);
    return () => EVENTS.forEach((event) => editor?.off(event, tell));
  });
