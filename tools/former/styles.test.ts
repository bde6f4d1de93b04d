import { expect, test } from 'vitest';
import { translateSelector } from './selectors.ts';
import { translateStyles } from './styles.ts';

test.each([
  ['input:not([a], [b]), textarea', 'input:not([a]):not([b]), textarea'],
  [':is(a, button):is(:hover, .on)', 'a:hover, a.on, button:hover, button.on'],
  ['.card:where(section, .open) > p', 'section.card > p, .card.open > p'],
  ['a:not([inert]):not([inert] *)', 'a:not([inert])'],
  ['.a:not(:is(.b, .c)) :focus-visible', '.a:not(.b):not(.c) .focus-visible'],
])('%s is looked for as %s', (today, former) => expect(translateSelector(today)).toBe(former));

/** The declarations that a browser without `@supports` conditions of today takes, in their order. */
const plain = async (css: string) =>
  (await translateStyles(css)).replace(/@supports[^{]*\{[^{}]*\{[^{}]*\}\s*\}/g, '');

// In the second case the fixed size is kept from max; in the fourth min leaves 100dvh, the size
// that follows the screen, which then becomes 100vh.
test.each([
  ['a { width: min(100% - 3rem, 40rem) }', 'width: calc(100% - 3rem)'],
  ['a { padding: max(1rem, (100% - 40rem) / 2) }', 'padding: 1rem'],
  ['a { height: calc(100dvh - 2rem) }', 'height: calc(100vh - 2rem)'],
  ['a { width: min(40rem, 100dvh) }', 'width: 100vh'],
  ['a { inset: 0 }', 'bottom: 0'],
  [
    'a { color: color-mix(in srgb, var(--tone) var(--tn-tone-ink), var(--ink)) }',
    'color: var(--tone)',
  ],
  ['a { background: color-mix(in srgb, var(--tone) 9%, transparent) }', 'background: transparent'],
])('%s becomes %s', async (today, former) => expect(await plain(today)).toContain(former));

test('a later layer wins over a heavier selector, and plain rules over all layers', async () => {
  const css = await translateStyles(
    '.late { color: red } @layer utilities { .mine { color: green } } @layer components { a.b.c.d { color: blue } }',
  );
  // Each step up the layers adds one :not() with two number signs, so the pieces count 15 outside
  // all layers, 13 in utilities and 9 in components.
  const idsBefore = (name: string) =>
    css
      .split('}')
      .find((rule) => rule.includes(name))!
      .split('#').length;
  expect(idsBefore('.late')).toBeGreaterThan(idsBefore('.mine'));
  expect(idsBefore('.mine')).toBeGreaterThan(idsBefore('.b.c.d'));
});

test.each([
  ['translate: -50% calc(1px + 2px)', 'transform: translate(-50%, calc(1px + 2px))'],
  ['translate: none', 'transform: none'],
])('%s is also %s', async (today, former) =>
  expect(await translateStyles(`a { ${today} }`)).toContain(former),
);

test('gaps become margins', async () => {
  const css = await translateStyles('@layer components { .row { display: flex; gap: 1rem 2rem } }');
  // A row takes the second value of gap, the one between columns.
  expect(css).toMatch(/\.tn-legacy-flex-gap \.row > \* \+ \*\s*\{\s*margin-left: 2rem/);
});
