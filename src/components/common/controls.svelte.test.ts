/*
 * Works four form controls by mouse, keyboard and changed props in a real browser, because focus,
 * measured height and scrolling are part of what is checked. Callbacks are mocks whose calls are
 * counted, and the toast module is spied on, so its functions still run while their calls are
 * recorded.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-svelte';
import SensitiveInput from '#components/common/SensitiveInput.svelte';
import Switch from '#components/common/Switch.svelte';
import Tags from '#components/common/Tags.svelte';
import Textarea from '#components/common/Textarea.svelte';
import { toast } from '#components/common/toast.ts';

vi.mock('#components/common/toast.ts', { spy: true });

test('a switch starts on and says each change of the person once', async () => {
  const onChange = vi.fn();
  const screen = await render(Switch, { onChange, name: 'notifications' });
  const button = screen.getByRole('switch', { name: 'Switch' });
  await expect.element(button).toBeChecked();

  await button.click();
  // The click left the focus on the switch, so Enter and the blank each toggle it: on, then off
  // again after the click had turned it off.
  await userEvent.keyboard('{Enter} ');
  expect(onChange.mock.calls).toEqual([[false], [true], [false]]);

  // The switch is off here. A change that comes in by props must show without being reported, so
  // the count below stays at three.
  await screen.rerender({ state: true });
  await expect.element(button).toBeChecked();
  await screen.rerender({ disabled: true });
  await userEvent.keyboard(' ');
  expect(onChange).toHaveBeenCalledTimes(3);
});

test('showing a password changes nothing but what can be read', async () => {
  const onsubmit = vi.fn((event: Event) => event.preventDefault());
  // A button without a type submits the form around it. The field is rendered inside a form so
  // that such a button would be noticed.
  const form = document.body.appendChild(document.createElement('form'));
  form.onsubmit = onsubmit;
  const screen = await render(SensitiveInput, { target: form, props: { value: 'open sesame' } });
  const field = screen.getByLabelText('Password', { exact: true });
  await expect.element(field).toHaveAttribute('type', 'password');

  await screen.getByRole('button').click();
  await expect.element(field).toHaveAttribute('type', 'text');
  await expect.element(field).toHaveValue('open sesame');
  expect(onsubmit).not.toHaveBeenCalled();

  await screen.rerender({ type: 'text', readOnly: true });
  await expect.element(screen.getByRole('button')).not.toBeInTheDocument();
  await expect.element(field).not.toBeRequired();
});

test('a text area is as high as its text, within its limits', async () => {
  const screen = await render(Textarea, { value: 'one', minSize: 84, maxSize: 120 });
  const area = screen.getByRole('textbox', { name: 'Message' });
  // Gives back a polling assertion, since the height may follow a changed value a little later.
  const height = () => expect.poll(() => area.element().getBoundingClientRect().height);
  await height().toBe(84);
  await screen.rerender({ value: 'line\n'.repeat(40) });
  await height().toBe(120);
  // Back to one line, the area must shrink to its minimum again and not keep the 120 it had
  // reached.
  await area.fill('one');
  await height().toBe(84);
});

test('who writes at the end of a long text stays there', async () => {
  // As in browsers that don't know `field-sizing`.
  const props = { value: 'line\n'.repeat(200), style: 'field-sizing: fixed' };
  const screen = await render(Textarea, props);
  const area = screen.getByRole('textbox').element() as HTMLTextAreaElement;
  area.focus();
  area.setSelectionRange(area.value.length, area.value.length);
  await userEvent.keyboard('a');
  const page = document.scrollingElement!;
  // The browser cuts the huge number down to the real end of the page, which is read back as the
  // place to compare with.
  page.scrollTop = 1e6;
  const place = page.scrollTop;
  // On a page too short to scroll both places would be 0, and the last check would pass without
  // proving anything.
  expect(place).toBeGreaterThan(1000);
  await userEvent.keyboard('b');
  // Measuring by collapsing the area for a moment would shorten the page, and the browser would
  // then pull the scroll position up.
  expect(page.scrollTop).toBe(place);
});

test('tags are added by their trimmed name and removed by pressing them', async () => {
  const [onAdd, onDelete] = [vi.fn(), vi.fn()];
  const screen = await render(Tags, { tags: [{ name: 'algebra' }], onAdd, onDelete });
  await screen.getByText('algebra').click();
  expect(onDelete).toHaveBeenCalledWith('algebra');

  const field = screen.getByPlaceholder('Add a tag');
  await screen.getByRole('button', { name: 'Add Tag' }).click();
  await expect.element(field).toHaveFocus();
  // Two blanks are trimmed to nothing, which must end in the message and not in a tag without a
  // name.
  await field.fill('  ');
  await userEvent.keyboard('{Enter}');
  expect(toast.error).toHaveBeenCalledWith('Invalid Tag');
  expect(onAdd).not.toHaveBeenCalled();

  // The tags prop still holds this name, because onDelete is a mock, so a name already present is
  // handed on as well.
  await field.fill(' algebra ');
  await userEvent.keyboard('{Enter}');
  expect(onAdd).toHaveBeenCalledWith('algebra');
  await expect.element(field).not.toBeInTheDocument();
  await expect.element(screen.getByRole('button', { name: 'Add Tag' })).toHaveFocus();
});
