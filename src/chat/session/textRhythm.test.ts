import { expect, test } from 'vitest';
import { FakeClock } from '#chat/fixtures/fakeClock.ts';
import { PendingText } from '#chat/session/pendingText.ts';
import { textRhythm } from '#chat/session/textRhythm.ts';

const reasoning = '<details type="reasoning" done="false">\nHm';

test.each([
  [72, 1400, 'plain text'],
  [140, 1400, 'x'.repeat(6001)],
  [200, 3000, reasoning],
  [72, 1400, `${reasoning}</details> So`],
  [300, 2200, 'as $$x$$ shows'],
  [72, 1400, String.raw`a \frac and \sqrt and \pi`],
  [300, 2200, String.raw`a \frac and \sqrt and \pi, \sum`],
  [140, 1400, `$$x$$${'x'.repeat(7000)}`],
])('shows text every %i ms, or %i characters, in %.40j', (interval, threshold, text) => {
  expect(textRhythm(text)).toMatchObject({ interval, threshold });
});

test('the first piece shows at once, later ones together, a burst early', async () => {
  const clock = new FakeClock();
  const shown: string[] = [];
  const pending = new PendingText(clock, (_, text) => shown.push(text));
  pending.add('a', '1', '');
  await clock.pass(10);
  pending.add('a', '2', '1');
  pending.add('a', '3', '1');
  await clock.pass(61);
  expect(shown).toEqual(['1']);
  await clock.pass(1);
  expect(shown).toEqual(['1', '23']);
  pending.add('a', 'x'.repeat(1400), '123');
  expect(shown).toHaveLength(3);
});
