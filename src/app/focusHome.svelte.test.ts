/*
 * Tries in a real browser where the focus goes when its element is removed, replaced or disabled,
 * and what a second or held press may still do. Before each test a small page of rows is built and
 * both guards are installed on the document; afterwards they are released and the page is removed.
 * Changes are followed by an observer and animation frames, so the tests poll for the focus
 * instead of reading it at once.
 */
import { beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { keepFocusAtHome } from '#app/focusHome.ts';
import { dropSecondPresses } from '#app/secondPress.ts';

function make(tag: string, given: object, ...parts: Node[]) {
  const element = Object.assign(document.createElement(tag), given);
  element.append(...parts);
  return element;
}
const button = (id: string, textContent = id) => make('button', { id, textContent });
/**
 * The cast also serves rows, fields and fieldsets; an id that is not on the page gives null
 * despite the type.
 */
const find = (id: string) => document.getElementById(id) as HTMLButtonElement;

beforeEach(() => {
  const stop = button('stop');
  // Names the textarea as heir, which wins over the nearest stop.
  stop.dataset.heir = 'text';
  const page = make(
    'main',
    {},
    make('h1', { textContent: 'Rows' }),
    make('textarea', { id: 'text' }),
    make(
      'ul',
      {},
      make('li', {}, button('first')),
      make('li', { id: 'row' }, button('open'), button('next', 'Next version')),
      make('li', {}, button('last')),
    ),
    stop,
  );
  document.body.append(page);
  const releases = [keepFocusAtHome(), dropSecondPresses()];
  // Vitest runs a function returned from here after the test, so listeners of one test don't act
  // in the next.
  return () => {
    for (const release of releases) release();
    page.remove();
  };
});

// With 'open' gone together with its row, the first stop behind the gap is 'last'. With the last
// row gone nothing stands behind, so the last stop before it, 'next', has the focus.
test.each([
  ['what stands behind it', 'open', () => find('row').remove(), 'last'],
  ['what stands before it, at the end', 'last', () => find('last').parentElement!.remove(), 'next'],
  [
    'its like in what comes instead',
    'next',
    () => find('row').replaceWith(make('li', {}, button('other'), button('again', 'Next version'))),
    'again',
  ],
  ['the heir that it names', 'stop', () => find('stop').remove(), 'text'],
])('the focus goes to %s', async (_place, focused, change, heir) => {
  find(focused).focus();
  change();
  await expect.poll(() => document.activeElement?.id).toBe(heir);
});

/**
 * The labels differ by number but the drawing is the same, so these buttons can be recognised as
 * alike only by their '✓'.
 */
const row = (number: number) => {
  const settle = { id: `done-${number}`, ariaLabel: `Settle ${number}`, textContent: '✓' };
  return make('li', { id: `row-${number}` }, make('button', settle));
};

test.each([
  ['follows it', () => find('done-1').parentElement!.remove(), 'row-2'],
  ['comes instead', () => find('row-1').replaceWith(row(4)), 'row-2'],
  ['is its own', () => find('done-1').replaceWith('Done'), 'row-1'],
  ['precedes it', () => ['row-2', 'row-3', 'row-1'].forEach((id) => find(id).remove()), 'row-0'],
])('the focus goes to no button that does the same to the row that %s', async (_, change, home) => {
  document.querySelector('ul')!.replaceWith(make('ul', {}, ...[0, 1, 2, 3].map(row)));
  find('done-1').focus();
  // The button is renamed after it got the focus, as one at work would be. Its likes must still be
  // found by the drawing remembered at that time.
  find('done-1').ariaLabel = find('done-1').textContent = 'Settling…';
  change();
  await expect.poll(() => document.activeElement?.id).toBe(home);
});

test.each([
  ['is not for another button that came instead', button('other', 'Delete'), 0],
  ['goes on with the same, as through versions', button('other', 'Next version'), 1],
  ['selects a word where a field came instead', make('textarea', {}), 1],
])('the second click of a double-click %s', async (_, other, count) => {
  let presses = 0;
  other.onclick = () => presses++;
  // The first click swaps the button, so only the second can reach the other element, and presses
  // counts that one alone.
  find('next').onclick = () => find('next').replaceWith(other);
  const { x, y } = find('next').getBoundingClientRect();
  // Puts the newcomer exactly where the old button was, or the second click would miss it and a
  // count of 0 would prove nothing.
  Object.assign(other.style, { position: 'fixed', left: `${x}px`, top: `${y}px` });
  await userEvent.dblClick(find('next'), { position: { x: 8, y: 8 } });
  expect(other.isConnected).toBe(true);
  expect(presses).toBe(count);
});

test.each([
  ['opened', 'false', 'true'],
  ['closed', 'true', 'false'],
])('a menu that the first click of a double-click has %s stays so', async (_, before, after) => {
  const opener = find('open');
  Object.assign(opener, { ariaHasPopup: 'menu', ariaExpanded: before });
  // Each click that gets through toggles the state. Were both to arrive, it would be back at its
  // value from before.
  opener.onclick = () => (opener.ariaExpanded = String(opener.ariaExpanded !== 'true'));
  await userEvent.dblClick(opener);
  expect(opener.ariaExpanded).toBe(after);
});

test('Enter held down presses once', async () => {
  let presses = 0;
  find('open').onclick = () => presses++;
  find('open').focus();
  // Repeats the keydown five times before the key is let go; the default action of the repeated
  // ones has to be prevented.
  await userEvent.keyboard('{Enter>5/}');
  expect(presses).toBe(1);
});

test.each([
  ['a button that was at work', 'open', 'open'],
  ['a field that rested with its form', 'text', 'form'],
])('%s has the focus again', async (_what, id, restingId) => {
  // Looked up before it is moved into the fieldset, since an element outside the page isn't found
  // by its id. In the second case the fieldset is disabled, which disables the field within.
  const element = find(id);
  const form = make('fieldset', { id: 'form' });
  element.replaceWith(form);
  form.append(element);
  const resting = find(restingId);
  element.focus();
  resting.disabled = true;
  // Waits until the browser has taken the focus away; woken earlier, the element might never have
  // lost it.
  await expect.poll(() => document.activeElement).toBe(document.body);
  resting.disabled = false;
  await expect.poll(() => document.activeElement).toBe(element);
});

test('a form that was sent, and is empty again, begins anew', async () => {
  // The field 'none' comes first but is empty from the start. Only fields that held something when
  // the button got the focus count as emptied, so 'title' is expected.
  const [field, other] = ['title', 'none'].map((id) => make('input', { id }) as HTMLInputElement);
  const send = button('send') as HTMLButtonElement;
  find('open').replaceWith(make('form', {}, other, field, send));
  field.value = 'Bring a ruler';
  send.focus();
  send.disabled = true;
  await expect.poll(() => document.activeElement).toBe(document.body);
  field.value = '';
  // Setting a value leaves no mutation record. Removing an unrelated button makes the observer
  // look again.
  find('last').remove();
  await expect.poll(() => document.activeElement).toBe(field);
});

test('whoever has left a button is not led back', async () => {
  find('open').focus();

  // A press on the heading leaves the focus on the body, and what was remembered is dropped.
  await userEvent.click(document.querySelector('h1')!);
  find('row').remove();
  // The focus would be moved in an animation frame requested only after this one, so a second
  // frame makes sure that it has had its chance.
  await new Promise(requestAnimationFrame);
  await new Promise(requestAnimationFrame);
  expect(document.activeElement).toBe(document.body);
});
