/*
 * Turns a key press into an action of the app. The first shortcut of the table that fits the event
 * is run; it flips a store, or clicks or focuses an element found by its id or class. Unless the
 * action answers false, the browser's own handling of the key is then prevented.
 */
import { get, type Writable } from 'svelte/store';
import {
  CHAT_INPUT_ID,
  COPY_RESPONSE_CLASS,
  DELETE_CHAT_BUTTON_ID,
  MESSAGE_PAIR_BUTTON_ID,
  REGENERATE_RESPONSE_CLASS,
} from '#app/anchors.ts';
import { debugLog } from '#app/consoleGate.ts';
import { hasOpenModal } from '#app/overlayStack.ts';
import { showSettingsPanel } from '#app/settingsPanel.ts';
import { matchesShortcut, SHORTCUTS, type ShortcutId } from '#app/shortcuts.ts';
import {
  mobile,
  showChatHistory,
  showSearch,
  showSettings,
  showShortcuts,
  showSidebar,
} from '#app/stores.ts';
import { switchTemporaryMode } from '#app/temporaryChat.ts';
import { isComposing } from '#base/composing.ts';

const toggle = (store: Writable<boolean>) => store.update((on) => !on);
/**
 * Without such an element nothing happens, but the result is undefined and not false, so the key
 * still counts as used.
 */
const click = (id: string) => document.getElementById(id)?.click();
const clickLast = (className: string) =>
  [...document.querySelectorAll<HTMLElement>(`.${className}`)].at(-1)?.click();

/** An open dialog answers Escape itself. */
function closePanels() {
  // With neither panel open, Escape is left to the browser too. Closing returns nothing, which
  // counts as handled.
  if (hasOpenModal() || !(get(showSettings) || get(showShortcuts))) return false;
  showSettings.set(false);
  showShortcuts.set(false);
}

function regenerate() {
  // Works only from the chat input; elsewhere the key keeps its usual meaning.
  if (document.activeElement?.id !== CHAT_INPUT_ID) return false;
  clickLast(REGENERATE_RESPONSE_CLASS);
}

/** Tried in this order. An action that answers false leaves the key to the browser. */
const ACTIONS: Partial<Record<ShortcutId, () => unknown>> = {
  search: () => toggle(showSearch),
  newChat: () => click('sidebar-new-chat-shortcut'),
  focusInput: () => document.getElementById(CHAT_INPUT_ID)?.focus(),
  copyLastCodeBlock: () => clickLast('copy-code-button'),
  copyLastResponse: () => clickLast(COPY_RESPONSE_CLASS),
  // On a small screen this only opens the history, and pressing again doesn't close it.
  toggleSidebar: () => (get(mobile) ? showChatHistory.set(true) : toggle(showSidebar)),
  deleteChat: () => click(DELETE_CHAT_BUTTON_ID),
  openSettings: () => (get(showSettings) ? showSettings.set(false) : void showSettingsPanel()),
  showShortcuts: () => toggle(showShortcuts),
  closeModal: closePanels,
  newTemporaryChat: switchTemporaryMode,
  generateMessagePair: () => click(MESSAGE_PAIR_BUTTON_ID),
  regenerateResponse: regenerate,
};

/**
 * For the log: 'newChat' becomes 'NEW_CHAT'.
 */
const constantName = (id: string) => id.replace(/[A-Z]/g, '_$&').toUpperCase();

export function handleShortcutKeydown(event: KeyboardEvent) {
  // While an input method composes text, its keys are not shortcuts.
  if (isComposing(event)) return;
  const ids = Object.keys(ACTIONS) as ShortcutId[];
  const id = ids.find((candidate) => matchesShortcut(event, SHORTCUTS[candidate]));
  // Just one action is tried: if it answers false, later shortcuts with the same keys don't get
  // their turn.
  if (!id || ACTIONS[id]!() === false) return;
  debugLog(`Shortcut triggered: ${constantName(id)}`);
  event.preventDefault();
}
