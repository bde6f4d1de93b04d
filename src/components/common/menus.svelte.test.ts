/*
 * Drives the floating parts of the interface in a real browser, by pointer and by keyboard:
 * dropdown menus, the hover card, the emoji picker and the page row. Most checks ask where the
 * focus is, read from the label of the active element, so whatever can take it in these tests
 * carries a label. The steps within a test build on each other: the focus, the pointer and the
 * open state carry over from one to the next.
 */
import { createRawSnippet } from 'svelte';
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-svelte';
import Dropdown from '#components/common/Dropdown.svelte';
import EmojiPicker from '#components/common/EmojiPicker.svelte';
import { loadEmojis } from '#components/common/emojis.ts';
import HoverCard from '#components/common/HoverCard.svelte';
import Pagination from '#components/common/Pagination.svelte';

// With `spy` the real functions still run, so one call can be made to fail while later ones load
// the real emojis.
vi.mock('#components/common/emojis.ts', { spy: true });

const html = (markup: string) => createRawSnippet(() => ({ render: () => markup }));
const focusedLabel = () => document.activeElement?.getAttribute('aria-label');

test('a menu reports each opening and closing once, and only Escape leads back to its trigger', async () => {
  const onChange = vi.fn();
  const screen = await render(Dropdown, {
    onChange,
    triggerAriaLabel: 'More',
    children: html('<i>…</i>'),
    content: html('<input aria-label="Find">'),
  });
  const trigger = screen.getByRole('button', { name: 'More' });

  await trigger.click();
  await screen.getByLabelText('Find').fill('');
  // These go to whatever has the focus, which `fill` has put into the field. The menu must leave
  // letters to it and not take them as its own keys.
  await userEvent.keyboard('abc');
  await expect.element(screen.getByLabelText('Find')).toHaveValue('abc');
  // A spot away from both trigger and menu: a press there closes the menu but must not pull the
  // focus back.
  await userEvent.click(document.body, { position: { x: 600, y: 500 } });
  await expect.element(screen.getByRole('menu')).not.toBeInTheDocument();
  expect(focusedLabel()).not.toBe('More');

  await trigger.click();
  await userEvent.keyboard('{Escape}');
  await expect.element(screen.getByRole('menu')).not.toBeInTheDocument();
  await expect.poll(focusedLabel).toBe('More');
  // Flattening the calls shows order and number at once: a closing reported twice would add
  // another `false`.
  expect(onChange.mock.calls.flat()).toEqual([true, false, true, false]);
});

test('the first menu of a visit takes the key that opens it, and Tab leads on from its trigger', async () => {
  const screen = await render(Dropdown, {
    triggerAriaLabel: 'More',
    children: html('<i>…</i>'),
    content: html('<div role="menuitem" tabindex="-1" aria-label="Rename">Rename</div>'),
  });
  const trigger = screen.getByRole('button', { name: 'More' });
  const next = document.createElement('button');
  next.ariaLabel = 'Next';
  // Placed right behind the trigger, so it is the next stop for Tab if the menu hands the focus on
  // from there.
  trigger.element().after(next);

  trigger.element().focus();
  await userEvent.keyboard('{ArrowDown}');
  // The entry appears only once the menu's code has loaded, and the key pressed before that must
  // still count.
  await expect.poll(focusedLabel).toBe('Rename');
  await userEvent.keyboard('{Tab}');
  await expect.poll(focusedLabel).toBe('Next');
  await expect.element(screen.getByRole('menu')).not.toBeInTheDocument();
});

test('arrows lead from a search to what was found, and Tab to what clears it', async () => {
  const screen = await render(Dropdown, {
    triggerAriaLabel: 'More',
    children: html('<i>…</i>'),
    above: html(
      '<div class="tn-search"><input aria-label="Find"><button aria-label="Clear">×</button></div>',
    ),
    content: html('<div role="menuitem" tabindex="-1" aria-label="Found">Found</div>'),
  });
  await screen.getByRole('button', { name: 'More' }).click();
  await screen.getByLabelText('Find').click();
  // Each key starts where the one before it has led: from the field to the entry, back to the
  // field, then on to the button.
  for (const [key, label] of [
    ['ArrowDown', 'Found'],
    ['ArrowUp', 'Find'],
    ['Tab', 'Clear'],
  ]) {
    await userEvent.keyboard(`{${key}}`);
    expect(focusedLabel()).toBe(label);
  }
});

test('a hover card is walked by keyboard, and goes with the pointer', async () => {
  const screen = await render(HoverCard, {
    'aria-label': 'Sources',
    children: html('<i>2</i>'),
    card: html('<p><button aria-label="One">1</button><button aria-label="Two">2</button></p>'),
  });
  const mark = screen.getByRole('button', { name: 'Sources' });
  mark.element().focus();
  await userEvent.keyboard('{Enter}');
  await expect.poll(focusedLabel).toBe('One');
  // Up from the first button wraps round to the last one.
  await userEvent.keyboard('{ArrowUp}');
  expect(focusedLabel()).toBe('Two');
  await userEvent.keyboard('{Escape}');
  expect(focusedLabel()).toBe('Sources');
  await expect.element(screen.getByText('1')).not.toBeInTheDocument();

  // The pointer must leave first, so that hovering the mark afterwards counts as a new arrival.
  const away = () => userEvent.hover(document.body, { position: { x: 600, y: 500 } });
  await away();
  await mark.hover();
  await screen.getByText('1').hover();
  // Leaves time for a closing that began when the pointer left the mark. Without the pause the
  // check could pass just before the card goes.
  await new Promise((resolve) => setTimeout(resolve, 300));
  await expect.element(screen.getByText('1')).toBeVisible();
  await away();
  await expect.element(screen.getByText('1')).not.toBeInTheDocument();

  // Whoever presses what they point at wants it open; the next press closes it.
  await mark.click();
  // The click also brings the pointer onto the mark, so hovering and pressing both ask for the
  // card. The pause shows that neither undoes the other.
  await new Promise((resolve) => setTimeout(resolve, 300));
  await expect.element(screen.getByText('1')).toBeVisible();
  await mark.click();
  await expect.element(screen.getByText('1')).not.toBeInTheDocument();
});

test('an emoji is found, chosen by its first short code, and asked for again after a failure', async () => {
  const [onSubmit, onClose] = [vi.fn(), vi.fn()];
  // Only the first call fails; the second opening reaches the real loader and must not be given
  // the stored failure.
  vi.mocked(loadEmojis).mockRejectedValueOnce(new Error('offline'));
  const screen = await render(EmojiPicker, { onSubmit, onClose, children: html('<i>☺</i>') });
  const trigger = screen.getByRole('button', { name: 'Emoji', exact: true });

  await trigger.click();
  await expect.element(screen.getByText(/Unable to load/)).toBeVisible();
  await userEvent.keyboard('{Escape}');
  expect(onClose).toHaveBeenCalledOnce();

  await trigger.click();
  await screen.getByPlaceholder('Search all emojis').fill('thumbsup');
  // The search matches `thumbsup`, yet the button is named by `+1`, the short code stored first,
  // and that one is handed over.
  await screen.getByRole('button', { name: 'Insert +1 emoji' }).click();
  expect(onSubmit).toHaveBeenCalledWith('+1');
  // Still the one call from Escape: choosing an emoji does not report a closing as well.
  expect(onClose).toHaveBeenCalledOnce();

  await trigger.click();
  // The picker keeps its query between openings, even after an emoji was chosen.
  await expect.element(screen.getByPlaceholder('Search all emojis')).toHaveValue('thumbsup');
  await userEvent.keyboard('{Escape}');
  await expect.poll(focusedLabel).toBe('Emoji');

  // By keyboard alone, Tab would leave the panel before its field.
  await userEvent.keyboard('{Enter}');
  await expect.poll(focusedLabel).toBe('Search all emojis');
  await userEvent.keyboard('{Escape}');
});

test('pages are walked by pressing and by arrow keys', async () => {
  // 210 entries at 30 a page make seven pages.
  const screen = await render(Pagination, { page: 1, count: 0, total: 210, perPage: 30 });
  const current = () =>
    expect.poll(() => screen.container.querySelector('[aria-current]')?.textContent);
  await expect.element(screen.getByRole('button', { name: 'Previous' })).toBeDisabled();

  await screen.getByRole('button', { name: 'Page 7' }).click();
  await expect.element(screen.getByRole('button', { name: 'Next' })).toBeDisabled();
  // Arrows move only the focus, from page 7 to page 6; Enter then turns the page.
  await userEvent.keyboard('{ArrowLeft}{Enter}');
  await current().toBe('6');
  // Home leads to the Previous button and not to page 1, so Enter goes from 6 to 5.
  await userEvent.keyboard('{Home}{Enter}');
  await current().toBe('5');

  // At the end the button goes out of use: the focus stays in the row.
  await userEvent.keyboard('{End}{Enter}{Enter}');
  await current().toBe('7');
  await expect.element(screen.getByRole('button', { name: 'Page 7' })).toHaveFocus();

  // Without entries there is still a page 1, with nowhere to go on to.
  await screen.rerender({ page: 1, total: 0 });
  await current().toBe('1');
  await expect.element(screen.getByRole('button', { name: 'Next' })).toBeDisabled();
});
