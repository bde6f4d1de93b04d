/*
 * Drives the row of code cells with real keys and made-up paste events, then compares the digits
 * shown and the cell that has the focus.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-svelte';
import { userEvent } from 'vitest/browser';
import VerificationCodeInput from '#account/VerificationCodeInput.svelte';

async function open(value: string) {
  const { container, rerender } = await render(VerificationCodeInput, { value });
  const cells = [...container.querySelectorAll('input')];
  // An underscore stands for an empty cell, so 1234__ means that two are still to fill.
  return { cells, rerender, shown: () => cells.map((cell) => cell.value || '_').join('') };
}

/**
 * Returns a function, so the event is made once the row has focused its cell.
 */
const paste = (text: string) => () => {
  const clipboardData = new DataTransfer();
  clipboardData.setData('text', text);
  document.activeElement!.dispatchEvent(
    new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }),
  );
};
const type = (keys: string) => () => userEvent.keyboard(keys);

// Starting value, focused cell, action, digits shown and cell focused at the end, counted from 0.
// Erasing cell 1 of 123456 closes the gap: 13456_.
test.each([
  ['typed in a row', '', 0, type('12a34'), '1234__', 4],
  ['typed beyond the last digit', '12', 4, type('3'), '123___', 3],
  ['typed over a digit', '123456', 2, type('9'), '129456', 3],
  ['pasted with ornaments', '', 0, paste('12-34 56'), '123456', 5],
  ['pasted too long', '1234', 4, paste('567'), '123456', 5],
  ['erased in the middle', '123456', 1, type('{Backspace}'), '13456_', 1],
  ['erased from an empty cell', '123', 3, type('{Backspace}'), '12____', 2],
])('%s', async (_, value, cell, act, expected, focused) => {
  const { cells, shown } = await open(value);
  cells[cell].focus();
  await act();
  await expect.poll(shown).toBe(expected);
  expect(document.activeElement).toBe(cells[focused]);
});

test('a value from outside keeps its digits alone', async () => {
  const { rerender, shown } = await open('');
  // The letter goes first, then the rest is cut to six digits: 1234567 becomes 123456.
  await rerender({ value: '12a34567' });
  await expect.poll(shown).toBe('123456');
});
