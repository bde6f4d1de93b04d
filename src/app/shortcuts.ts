import { textKey } from '#base/textKey.ts';

export type ShortcutCategory = 'Chat' | 'Global' | 'Input' | 'Message';

export interface Shortcut {
  /** English source text, as the tooltip. */
  name: string;
  /** "mod" is Command on a Mac and Control elsewhere. Of several other keys each one will do. */
  keys: string[];
  category: ShortcutCategory;
  /** When it works. */
  tooltip?: string;
}

/** Every shortcut of the signed-in area. Those that write and stop answers are the composer's own. */
export const SHORTCUTS = {
  newChat: { name: textKey('New Chat'), keys: ['mod', 'shift', 'O'], category: 'Chat' },
  newTemporaryChat: {
    name: textKey('New Temporary Chat'),
    keys: ['mod', 'shift', "'"],
    category: 'Chat',
  },
  deleteChat: {
    name: textKey('Delete Chat'),
    keys: ['mod', 'shift', 'Backspace', 'Delete'],
    category: 'Chat',
  },
  search: { name: textKey('Search'), keys: ['mod', 'K'], category: 'Global' },
  openSettings: { name: textKey('Open Settings'), keys: ['mod', '.'], category: 'Global' },
  showShortcuts: { name: textKey('Show Shortcuts'), keys: ['mod', '/'], category: 'Global' },
  toggleSidebar: {
    name: textKey('Toggle Sidebar'),
    keys: ['mod', 'shift', 'S'],
    category: 'Global',
  },
  closeModal: { name: textKey('Close Modal'), keys: ['Escape'], category: 'Global' },
  focusInput: { name: textKey('Focus Chat Input'), keys: ['shift', 'Escape'], category: 'Input' },
  acceptAutocomplete: {
    name: textKey('Accept Autocomplete Generation\nJump to Prompt Variable'),
    keys: ['Tab'],
    category: 'Input',
  },
  preventFileCreation: {
    name: textKey('Prevent File Creation'),
    keys: ['mod', 'shift', 'V'],
    category: 'Input',
    tooltip: textKey('Only active when "Paste Large Text as File" setting is toggled on.'),
  },
  attachFile: { name: textKey('Attach File From Knowledge'), keys: ['#'], category: 'Input' },
  addPrompt: { name: textKey('Add Custom Prompt'), keys: ['/'], category: 'Input' },
  talkToModel: { name: textKey('Talk to Model'), keys: ['@'], category: 'Input' },
  generateMessagePair: {
    name: textKey('Generate Message Pair'),
    keys: ['mod', 'shift', 'Enter'],
    category: 'Message',
    tooltip: textKey('Only active when the chat input is in focus.'),
  },
  regenerateResponse: {
    name: textKey('Regenerate Response'),
    keys: ['mod', 'R'],
    category: 'Message',
  },
  stopGenerating: {
    name: textKey('Stop Generating'),
    keys: ['Escape'],
    category: 'Message',
    tooltip: textKey(
      'Only active when the chat input is in focus and an LLM is generating a response.',
    ),
  },
  copyLastResponse: {
    name: textKey('Copy Last Response'),
    keys: ['mod', 'shift', 'C'],
    category: 'Message',
  },
  copyLastCodeBlock: {
    name: textKey('Copy Last Code Block'),
    keys: ['mod', 'shift', ';'],
    category: 'Message',
  },
} satisfies Record<string, Shortcut>;

export type ShortcutId = keyof typeof SHORTCUTS;

const MODIFIERS = ['mod', 'ctrl', 'shift', 'alt'];

/** These keys type another sign while Shift is held, so they are known by their place. */
const PLACES: Record<string, string> = { "'": 'Quote', ';': 'Semicolon' };

type KeyPress = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'metaKey' | 'shiftKey' | 'altKey'>;

export function matchesShortcut(event: KeyPress, { keys }: Pick<Shortcut, 'keys'>): boolean {
  const wanted = keys.map((key) => key.toLowerCase());
  const needs = (...names: string[]) => names.some((name) => wanted.includes(name));
  if (needs('mod', 'ctrl') !== (event.ctrlKey || event.metaKey)) return false;
  if (needs('alt') !== event.altKey) return false;
  if (needs('shift') && !event.shiftKey) return false;

  const main = wanted.filter((key) => !MODIFIERS.includes(key));
  const isPressed = (key: string) =>
    key === event.key.toLowerCase() || (event.shiftKey && PLACES[key] === event.code);
  return main.length === 0 || main.some(isPressed);
}

/** What stands on a key cap: [on a Mac, elsewhere]. */
const LABELS: Record<string, [string, string]> = {
  mod: ['⌘', 'Ctrl'],
  shift: ['⇧', 'Shift'],
  alt: ['⌥', 'Alt'],
  backspace: ['⌫', 'Delete'],
  delete: ['⌫', 'Delete'],
  escape: ['Esc', 'Esc'],
  enter: ['↩', 'Enter'],
  tab: ['⇥', 'Tab'],
};

/** Phones of the same make say that they are like a Mac. */
const isMac = () => /mac/i.test(navigator.userAgent);

/** What stands on the caps, one for each key. Backspace and Delete share theirs. */
export function shortcutCaps({ keys }: Pick<Shortcut, 'keys'>): string[] {
  const column = isMac() ? 0 : 1;
  const shown = keys.filter((key) => key !== 'Delete' || !keys.includes('Backspace'));
  return shown.map((key) => LABELS[key.toLowerCase()]?.[column] ?? key.toUpperCase());
}
