/*
 * Opens stacked dialogs, a confirmation, a sheet, a menu and a toast in a browser, and checks who
 * answers a key or press and where the focus ends up. Most tests render the same `OverlayStack`
 * and reach its layers by the text of their buttons. Opening and closing move the focus only some
 * time later, so steps wait for it through `focus` before the next key is pressed. Tests that
 * switch on `keepFocusAtHome` or `dropSecondPresses` hand it back with `release` as their last
 * step.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-svelte';
import { keepFocusAtHome } from '#app/focusHome.ts';
import { dropSecondPresses } from '#app/secondPress.ts';
import ConfirmDialog from '#components/common/ConfirmDialog.svelte';
import OverlayStack from '#components/common/fixtures/OverlayStack.svelte';
import { toast } from '#components/common/toast.ts';
import WxActionSheet from '#components/common/WxActionSheet.svelte';

/**
 * Polls, because an opening overlay takes the focus only after a tick and the loading of the focus
 * trap, and a closing one returns it in a later animation frame. While nothing is focused, the
 * body's whole text is compared, which does not match.
 */
const focus = (text: string) =>
  expect.poll(() => document.activeElement?.textContent?.trim()).toBe(text);

test('stacked overlays close one by one with Escape and give the focus back', async () => {
  const screen = await render(OverlayStack);
  await screen.getByText('Open first').click();
  await screen.getByText('Open second').click();
  await screen.getByText('Ask').click();
  await expect.element(screen.getByRole('alertdialog')).toBeVisible();
  await focus('Cancel');

  await userEvent.keyboard('{Escape}');
  await focus('Ask');
  await userEvent.keyboard('{Escape}');
  await focus('Open second');
  // Each session locks the scrolling under its own id, so the two that have closed must not free
  // the page while the first dialog is open.
  expect(document.documentElement).toHaveClass('tn-body-scroll-locked');
  await userEvent.keyboard('{Escape}');
  await focus('Open first');
  // Needs no polling: `finish` releases the lock before it asks for the frame that returns the
  // focus.
  expect(document.documentElement).not.toHaveClass('tn-body-scroll-locked');
});

// The sheet's entry disappears together with the sheet, so the dialog can't lead back to what was
// focused when it opened. It has to follow the sheet to that one's own opener.
test('after a dialog that a sheet led to, the focus is back where the sheet was opened', async () => {
  const screen = await render(OverlayStack);
  await screen.getByText('Open sheet').click();
  await focus('Delete');
  await userEvent.keyboard('{Enter}');
  await focus('Cancel');
  await userEvent.keyboard('{Escape}');
  await focus('Open sheet');
});

test('a dialog that closes while its form is still being saved leads back there once that is done', async () => {
  const release = keepFocusAtHome();
  const screen = await render(OverlayStack);
  const opener = screen.getByText('Open first').element() as HTMLButtonElement;
  await screen.getByText('Open first').click();
  await focus('Open second');
  // A disabled button can't take the focus, so the attempt made on closing has to fail.
  opener.disabled = true;
  await userEvent.keyboard('{Escape}');
  await expect.element(screen.getByRole('dialog')).not.toBeInTheDocument();
  // Lets the frame pass in which `finish` tries to return the focus. Enabled any sooner, the
  // opener would get it in the ordinary way and the test would show nothing about
  // `keepFocusAtHome`.
  await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
  opener.disabled = false;
  await focus('Open first');
  release();
});

// The second dialog remembers a button inside the first, which is closing too. `#findHome`
// therefore goes on to the session around it and ends at the first opener.
test('two dialogs that close at almost the same time lead back to where the first was opened', async () => {
  const screen = await render(OverlayStack);
  await screen.getByText('Open first').click();
  await screen.getByText('Open second').click();
  await screen.getByText('Close both').click();
  await focus('Open first');
});

test('a dialog reopened while it closes stays whole', async () => {
  const onClose = vi.fn();
  const screen = await render(OverlayStack, { onClose });
  await screen.getByText('Open first').click();
  await focus('Open second');
  await userEvent.keyboard('{Escape}');
  // The element's own `click()` acts at once, while the dialog is still leaving; the locator's
  // would first wait until the button can be reached.
  (screen.getByText('Open first').element() as HTMLElement).click();
  // Gives whatever the interrupted closing still had pending the time to run, before the dialog,
  // its focus and the scroll lock are checked.
  await new Promise((resolve) => setTimeout(resolve, 400));

  await expect.element(screen.getByRole('dialog', { name: 'First dialog' })).toBeVisible();
  await focus('Open second');
  expect(document.documentElement).toHaveClass('tn-body-scroll-locked');
  await userEvent.keyboard('{Escape}');
  await focus('Open first');
  // Opened twice and closed twice: the reopening neither swallows a call nor adds one.
  expect(onClose).toHaveBeenCalledTimes(2);
});

test('pressed twice, a button opens its dialog, and what closes a sheet presses nothing below', async () => {
  const release = dropSecondPresses();
  const screen = await render(OverlayStack);
  await screen.getByText('Open first').dblClick();
  await screen.getByText('Open second').dblClick();
  const second = screen.getByRole('dialog', { name: 'Second dialog' });
  // A dialog closed by the second press could still be visible while it leaves, so the check
  // waits.
  await new Promise((resolve) => setTimeout(resolve, 300));
  await expect.element(second).toBeVisible();
  await userEvent.keyboard('{Escape}');
  await focus('Open second');
  await userEvent.keyboard('{Escape}');
  await focus('Open first');

  const opener = screen.getByText('Open sheet');
  const { x, y } = opener.element().getBoundingClientRect();
  await opener.click();
  // Aims 5 pixels inside the opener's corner, provided the element labelled 'Close menu' starts at
  // the corner of the viewport. If the first press closes the sheet, the second would fall on the
  // opener and bring 'Delete' back.
  await screen.getByLabelText('Close menu').dblClick({ position: { x: x + 5, y: y + 5 } });
  await expect.element(screen.getByText('Delete')).not.toBeInTheDocument();
  release();
});

// The session hears keys on the window in the capture phase, ahead of the menu, and has to step
// aside while `holdsOpenPopover` finds one open.
test('a menu inside a dialog answers Escape first', async () => {
  const screen = await render(OverlayStack);
  await screen.getByText('Open first').click();
  await screen.getByText('Open menu').click();
  // The menu must survive this press; otherwise the first Escape would already go to the dialog.
  await screen.getByText('Menu entry').click();
  await userEvent.keyboard('{Escape}');
  await expect.element(screen.getByText('Menu entry')).not.toBeInTheDocument();
  await expect.element(screen.getByRole('dialog')).toBeVisible();
  await userEvent.keyboard('{Escape}');
  await expect.element(screen.getByRole('dialog')).not.toBeInTheDocument();
});

test('keys that compose Chinese text neither confirm nor close', async () => {
  const onConfirm = vi.fn();
  const screen = await render(OverlayStack, { onConfirm });
  await screen.getByText('Open first').click();
  await screen.getByText('Open second').click();
  await screen.getByText('Ask').click();
  await focus('Cancel');
  const box = screen.getByRole('alertdialog').element();
  for (const key of ['Enter', 'Escape'])
    box.dispatchEvent(new KeyboardEvent('keydown', { key, isComposing: true, bubbles: true }));
  expect(onConfirm).not.toHaveBeenCalled();
  // The same key without composition does confirm, so the silence before came from `isComposing`
  // and not from a wrong target. Listeners run within `dispatchEvent`, hence no waiting.
  box.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
  expect(onConfirm).toHaveBeenCalledOnce();
});

test('the button of a toast works above a dialog', async () => {
  const onClick = vi.fn();
  const screen = await render(OverlayStack);
  await screen.getByText('Open first').click();
  // An endless duration keeps the toast from leaving before it is pressed. It lies outside the
  // dialog, and the session's `allowsPress` lets presses on toasts through.
  toast.success('Archived', { duration: Infinity, action: { label: 'Take back', onClick } });
  await screen.getByText('Take back').click();
  expect(onClick).toHaveBeenCalledOnce();
  await expect.element(screen.getByRole('dialog')).toBeVisible();
});

test('the second click of a double-click neither chooses nor confirms what came up below it', async () => {
  const onConfirm = vi.fn();
  const screen = await render(OverlayStack, { onConfirm });
  // `detail` is the browser's count of clicks in quick succession, so 2 stands for the second half
  // of a double-click. `dropSecondPresses` is not called in this test.
  const click = (text: string, detail: number) =>
    screen
      .getByText(text, { exact: true })
      .element()
      .dispatchEvent(new MouseEvent('click', { detail, bubbles: true }));

  click('Open sheet', 1);
  await focus('Delete');
  click('Delete', 2);
  await focus('Delete');
  click('Delete', 1);
  await focus('Cancel');
  click('Confirm', 2);
  expect(onConfirm).not.toHaveBeenCalled();
  click('Confirm', 1);
  expect(onConfirm).toHaveBeenCalledOnce();
});

test('a failed confirmation stays open and can be repeated', async () => {
  // Only the first call fails; later ones return undefined and count as success.
  const onConfirm = vi.fn().mockRejectedValueOnce(new Error('Offline'));
  const message = 'Delete **all**? <img src="x" onerror="window.hacked = true">';
  const screen = await render(OverlayStack, { onConfirm, message });
  await screen.getByText('Open first').click();
  await screen.getByText('Open second').click();
  await screen.getByText('Ask').click();
  // An element whose whole text is 'all' exists only if the asterisks were rendered as emphasis.
  await expect.element(screen.getByText('all', { exact: true })).toBeVisible();

  await screen.getByText('Confirm', { exact: true }).click();
  await expect.element(screen.getByRole('alert')).toBeVisible();
  await screen.getByText('Confirm', { exact: true }).click();
  await expect.element(screen.getByRole('alertdialog')).not.toBeInTheDocument();
  // Had the message gone in as raw HTML, the broken image would have run its handler during the
  // steps above.
  expect(window).not.toHaveProperty('hacked');
});

test('Enter confirms a text of one line, but not while Chinese is being composed', async () => {
  const onConfirm = vi.fn();
  const props = { show: true, input: true, inputLabel: 'Title', inputValue: 'Old', onConfirm };
  const screen = await render(ConfirmDialog, props);
  const title = screen.getByLabelText('Title');
  // A new name can be changed again.
  await expect.element(screen.getByRole('alertdialog')).not.toHaveTextContent('cannot be undone');
  title
    .element()
    .dispatchEvent(
      new KeyboardEvent('keydown', { key: 'Enter', isComposing: true, bubbles: true }),
    );
  expect(onConfirm).not.toHaveBeenCalled();
  await title.click();
  await userEvent.keyboard('{Enter}');
  expect(onConfirm).toHaveBeenCalledOnce();
});

test('however long a question or a menu is, its buttons stay in reach', async () => {
  const question = await render(ConfirmDialog, { show: true, message: 'a file\n\n'.repeat(80) });
  await expect.element(question.getByText('Confirm', { exact: true })).toBeInViewport({ ratio: 1 });
  // Both overlays have a 'Cancel', so the first must go before the text is looked up again.
  await question.unmount();

  const items = Array.from({ length: 40 }, (_, id) => ({ id, label: `Choice ${id}` }));
  const menu = await render(WxActionSheet, { open: true, items });
  await expect.element(menu.getByText('Cancel')).toBeInViewport({ ratio: 1 });
  await menu.getByText('Choice 39').click();
});
