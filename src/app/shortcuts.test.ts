/*
 * Checks the shortcut table against written key presses. The press helper turns a text into the
 * event fields that matchesShortcut reads, and each row names a shortcut and whether it should
 * match.
 */
import { expect, test } from 'vitest';
import { matchesShortcut, SHORTCUTS, type ShortcutId } from '#app/shortcuts.ts';

/** "ctrl shift K" pressed on a keyboard where Shift and ' type ". */
function press(text: string) {
  const keys = text.split(' ');
  const holds = (name: string) => keys.includes(name);
  const key = keys.at(-1)!;
  // Only these two signs get a code. In 'ctrl shift "' the key is the shifted sign while the
  // shortcut asks for ', so the match has to come through Quote.
  const code = { '"': 'Quote', ':': 'Semicolon' }[key] ?? '';
  return {
    key,
    code,
    ctrlKey: holds('ctrl'),
    metaKey: holds('cmd'),
    shiftKey: holds('shift'),
    altKey: holds('alt'),
  };
}

test.each<[string, ShortcutId, boolean]>([
  ['ctrl k', 'search', true],
  ['cmd k', 'search', true],
  ['ctrl shift K', 'search', true],
  ['ctrl alt k', 'search', false],
  ['k', 'search', false],
  ['ctrl shift Backspace', 'deleteChat', true],
  ['ctrl shift Delete', 'deleteChat', true],
  ['ctrl Delete', 'deleteChat', false],
  ['ctrl shift "', 'newTemporaryChat', true],
  ['ctrl shift :', 'copyLastCodeBlock', true],
  ['shift Escape', 'focusInput', true],
  ['Escape', 'focusInput', false],
  ['ctrl Escape', 'closeModal', false],
])('%s is %s: %s', (keys, id, expected) => {
  expect(matchesShortcut(press(keys), SHORTCUTS[id])).toBe(expected);
});
