/*
 * Checks refuseStrayDrops by dropping files, links and words on real elements and reading whether
 * the event was cancelled. Each row stops its own listeners at the end, so that they don't answer
 * for the next one.
 */
import { expect, test } from 'vitest';
import { refuseStrayDrops } from '#app/layouts/strayDrops.ts';

const make = (tag: 'p' | 'input', type = '') =>
  Object.assign(document.createElement(tag), { type });

test.each([
  ['a file beside every place for it', make('p'), 'Files', true],
  ['a file in a text field', make('input', 'text'), 'Files', true],
  ['a file on the button that chooses one', make('input', 'file'), 'Files', false],
  ['a link on the page', make('p'), 'text/uri-list', true],
  ['a link in a text field', make('input', 'text'), 'text/uri-list', false],
  ['words', make('p'), 'text/plain', false],
])('%s', (_, place, type, isRefused) => {
  const stop = refuseStrayDrops();
  document.body.append(place);
  const dataTransfer = new DataTransfer();
  if (type === 'Files') dataTransfer.items.add(new File(['x'], 'x.txt'));
  else dataTransfer.setData(type, 'https://tarnis.test');
  for (const name of ['dragover', 'drop']) {
    // The listeners sit on the window, so the event has to bubble, and without `cancelable`
    // preventDefault would leave `defaultPrevented` false.
    const event = new DragEvent(name, { bubbles: true, cancelable: true, dataTransfer });
    place.dispatchEvent(event);
    expect(event.defaultPrevented).toBe(isRefused);
  }
  stop();
});
