/*
 * Checks what the phone components tell assistive technology and where their presses lead.
 * Navigation is replaced by a mock that all tests here share.
 */
import { createRawSnippet } from 'svelte';
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-svelte';
import { goto } from '$app/navigation';
import ListItem from '#components/common/ListItem.svelte';
import MobileMeNavBar from '#components/common/MobileMeNavBar.svelte';
import WxTextarea from '#components/common/WxTextarea.svelte';
import PhoneGallery from '#gallery/PhoneGallery.svelte';

vi.mock('$app/navigation', () => ({ goto: vi.fn(async () => {}) }));

test('a field names its control, describes it and tells what is wrong', async () => {
  const screen = await render(PhoneGallery);
  const code = screen.getByLabelText('Code', { exact: true });
  await expect.element(code).toHaveAccessibleDescription('The code has 6 digits');
  await expect.element(code).toBeInvalid();
  await expect.element(screen.getByRole('alert')).toBeVisible();

  await code.fill('123456');
  await expect.element(code).toBeValid();
  await expect.element(screen.getByRole('alert')).not.toBeInTheDocument();
});

test('a text that was loaded over its limit is marked', async () => {
  // The browser applies `maxlength` to typing only, so a value set by code may exceed it, here 70
  // characters against 60.
  const screen = await render(WxTextarea, { value: 'x'.repeat(70), maxlength: 60 });
  await expect.element(screen.getByText('70 / 60')).toHaveClass('over');
  await expect.element(screen.getByRole('textbox')).toBeInvalid();
});

test('a row leads outside rather than inside, and nowhere while it is disabled', async () => {
  // Keeps a real tab from opening.
  const open = vi.spyOn(window, 'open').mockReturnValue(null);
  const onClick = vi.fn();
  const props = { title: 'Help', href: '/terms', externalHref: 'https://example.org/', onClick };
  const screen = await render(ListItem, props);
  await screen.getByRole('button').click();
  expect(open).toHaveBeenCalledWith('https://example.org/', '_blank', 'noopener,noreferrer');
  expect(goto).not.toHaveBeenCalled();

  // Only the outside address changes; the other props stay, so the press now falls back to `href`.
  await screen.rerender({ externalHref: '' });
  await screen.getByRole('button').click();
  expect(goto).toHaveBeenCalledWith('/terms');

  await screen.rerender({ disabled: true });
  // The locator's click would wait for the disabled button to become enabled; the element's own
  // does not.
  (screen.getByRole('button').element() as HTMLElement).click();
  // Both calls come from the two presses before; the disabled row adds none.
  expect(onClick).toHaveBeenCalledTimes(2);

  const valueContent = createRawSnippet(() => ({ render: () => '<i>2.0</i>' }));
  await screen.rerender({ disabled: false, arrow: false, valueContent });
  await expect.element(screen.getByRole('group')).toBeVisible();
});

test('a bar asks the page first where Back leads', async () => {
  // The row test has already called the shared mock, and its call would still count below.
  vi.mocked(goto).mockClear();
  const onBack = vi.fn();
  const screen = await render(MobileMeNavBar, { title: 'Phone', backHref: '/mobile/me', onBack });
  await screen.getByRole('button', { name: 'Back' }).click();
  expect(onBack).toHaveBeenCalled();
  expect(goto).not.toHaveBeenCalled();

  // Without a handler the bar falls back to `backHref`, which the rerender leaves in place.
  await screen.rerender({ onBack: null });
  await screen.getByRole('button', { name: 'Back' }).click();
  expect(goto).toHaveBeenCalledWith('/mobile/me');
});
