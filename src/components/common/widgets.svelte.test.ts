/*
 * Renders shared widgets in a browser and checks what can be found there: headings, buttons,
 * roles, states and texts. A widget gets plain props, or a `GrowingList` or `Answer` whose loader
 * the test steers through a variable read anew at each call. What appears later is awaited with
 * `expect.element` or `expect.poll`, while a plain `expect` looks once, at that very moment.
 */
import { createRawSnippet } from 'svelte';
import { beforeEach, expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-svelte';
import { mobile } from '#app/stores.ts';
import { Answer } from '#base/answer.svelte.ts';
import { GrowingList } from '#base/growingList.svelte.ts';
import AiScanProgress from '#components/common/AiScanProgress.svelte';
import Answered from '#components/common/Answered.svelte';
import GrowingRows from '#components/common/GrowingRows.svelte';
import TnMetricGrid from '#components/common/TnMetricGrid.svelte';
import TnPageHeader from '#components/common/TnPageHeader.svelte';
import TnProgressBar from '#components/common/TnProgressBar.svelte';
import TnSectionCard from '#components/common/TnSectionCard.svelte';

/**
 * `vi.mock` is moved above the imports, so the object its factory hands out has to be hoisted as
 * well. Tests replace `page.data` on this one object before they render.
 */
const { page } = vi.hoisted(() => ({ page: { data: {} } }));
vi.mock('$app/state', () => ({ page }));

// The figures remember in the session that they have counted up; without this a test could begin
// with that already done.
beforeEach(() => sessionStorage.clear());

// 'on phones' hides the button only while `mobile` is true, 'anywhere' hides it on wide screens
// too, and undefined leaves it even on a phone.
test.each([
  ['on phones', false, true],
  ['on phones', true, false],
  [undefined, true, true],
  ['anywhere', false, false],
])('no way back: %s; on a phone: %s; there is one: %s', async (noBack, phone, offered) => {
  page.data = { title: 'Wrongbook', noBack };
  mobile.set(phone);
  const screen = await render(TnPageHeader, {});
  await expect.element(screen.getByRole('heading', { name: 'Wrongbook' })).toBeVisible();
  // `Number` turns the flag into a count: exactly one button, or none.
  expect(screen.getByRole('button', { name: 'Back' }).elements()).toHaveLength(Number(offered));
});

test('figures count up once a session and end exactly on their value', async () => {
  const cards = [
    { label: 'Score', value: 87.5 },
    { label: 'Rate', value: '1,234 pts' },
    { label: 'Rank', value: 'N/A' },
  ];
  const first = await render(TnMetricGrid, { cards, emphasizeFirst: true });
  const grid = first.container.querySelector('.tn-metric-grid')!;
  const values = () =>
    [...grid.querySelectorAll('.tn-stat-value')].map((v) => v.textContent?.trim());
  expect(grid).toHaveAttribute('data-reveal', 'true');
  // Read straight after rendering, while the count is still on its way; waiting here would miss
  // it.
  expect(values()[0]).not.toBe('87.5');
  // A text with a number in it must end with its comma and unit intact, and one without a number
  // stays as it is.
  await expect.poll(values).toEqual(['87.5', '1,234 pts', 'N/A']);
  await first.unmount();

  // Same session, second rendering: the value stands there at once, so nothing is polled.
  const again = await render(TnMetricGrid, { cards });
  expect(again.container.querySelector('.tn-stat-value')).toHaveTextContent('87.5');
  expect(again.container.querySelector('[data-reveal]')).toBeNull();
});

test('a list reads on while its end is seen, rests after a failure, and goes on when asked', async () => {
  let isDown = false;
  const list = new GrowingList<{ id: unknown }>(async ({ page }) => {
    if (isDown) throw 'Offline';
    // The pause leaves time to switch `isDown` between two pages. It comes after the check, so a
    // page already under way still arrives.
    await new Promise((resolve) => setTimeout(resolve, 20));
    // Pages 1 to 3 bring one row each; the empty page 4 is what tells the list that it has ended.
    return page < 4 ? [{ id: `Row ${page}` }] : [];
  });
  const read = vi.spyOn(list, 'more');
  const row = createRawSnippet((item: () => { id: unknown }) => ({
    render: () => `<span>${String(item().id)}</span>`,
  }));
  const screen = await render(GrowingRows, { list, row, className: 'tn-rows', end: 'The end' });
  await expect.element(screen.getByText('Row 2')).toBeVisible();

  isDown = true;
  await expect.element(screen.getByText('Offline')).toBeVisible();
  const asked = read.mock.calls.length;
  // The end of the list stays in view all this time, so a list that tried again by itself would
  // raise the count.
  await new Promise((resolve) => setTimeout(resolve, 700));
  expect(read).toHaveBeenCalledTimes(asked);

  isDown = false;
  await screen.getByRole('button', { name: 'Retry' }).click();
  await expect.element(screen.getByText('The end')).toBeVisible();
  // Three rows after the retry: the failed page was asked for again, and none was skipped or
  // doubled.
  expect(screen.getByRole('listitem').elements()).toHaveLength(3);
});

test('a list without rows says so', async () => {
  const list = new GrowingList<{ id: unknown }>(async () => []);
  const screen = await render(GrowingRows, { list, empty: 'Nothing here' });
  await expect.element(screen.getByText('Nothing here')).toBeVisible();
});

// A percent sign is read away, 150 is cut to 100, and what is no number counts as 0.
test.each([
  ['42%', 42],
  [150, 100],
  ['abc', 0],
])('progress of %s shows %i percent', async (value, percent) => {
  const screen = await render(TnProgressBar, { value });
  await expect
    .element(screen.getByRole('progressbar'))
    .toHaveAttribute('aria-valuenow', String(percent));
});

// `index` counts from 1: with 2 of 3 the first step is done and the second active. A chip of 0 is
// falsy but must show, while an empty one leaves no header behind.
test('a scan marks its steps, and a section its count of zero', async () => {
  const scan = await render(AiScanProgress, { index: 2, total: 3 });
  const steps = [...scan.container.querySelectorAll('[data-state]')];
  expect(steps.map((step) => step.getAttribute('data-state'))).toEqual([
    'done',
    'active',
    'pending',
  ]);

  const section = await render(TnSectionCard, { chip: 0 });
  await expect.element(section.getByText('0')).toBeVisible();
  await section.rerender({ chip: '' });
  expect(section.container.querySelector('header')).toBeNull();
});

test('an answer tells apart what is not there yet, what failed and what is empty', async () => {
  // The loader returns whatever `next` holds when it is called, so a new promise has to be put
  // here before the next load or Retry.
  let next = Promise.withResolvers<string[]>();
  const answer = new Answer(() => next.promise);
  const children = createRawSnippet((names: () => string[]) => ({
    render: () => `<p>${names().join()}</p>`,
  }));
  const props = { answer, children, isEmpty: (names: string[]) => !names.length, empty: 'Nobody' };
  void answer.load();
  const screen = await render(Answered<string[]>, props);
  const nobody = screen.getByText('Nobody');
  expect(screen.container.querySelector('[aria-busy]')).not.toBeNull();
  expect(nobody.elements()).toHaveLength(0);

  next.reject('The class is closed');
  await expect.element(screen.getByText('The class is closed')).toBeVisible();
  expect(nobody.elements()).toHaveLength(0);

  next = Promise.withResolvers();
  next.resolve(['Lin']);
  await screen.getByRole('button', { name: 'Retry' }).click();
  await expect.element(screen.getByText('Lin')).toBeVisible();

  // This failure comes after a success: the alert appears beside the names already loaded instead
  // of replacing them.
  next = Promise.withResolvers();
  next.reject('Offline');
  void answer.load();
  await expect.element(screen.getByRole('alert')).toBeVisible();
  await expect.element(screen.getByText('Lin')).toBeVisible();

  // Only an answer that has arrived and is empty may say 'Nobody'; waiting and failing did not.
  next = Promise.withResolvers();
  next.resolve([]);
  await screen.getByRole('button', { name: 'Retry' }).click();
  await expect.element(nobody).toBeVisible();
});
