import { beforeEach, expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-svelte';
import { mobile } from '#app/stores.ts';
import AiScanProgress from '#components/common/AiScanProgress.svelte';
import Loader from '#components/common/Loader.svelte';
import TnMetricGrid from '#components/common/TnMetricGrid.svelte';
import TnPageHeader from '#components/common/TnPageHeader.svelte';
import TnProgressBar from '#components/common/TnProgressBar.svelte';
import TnSectionCard from '#components/common/TnSectionCard.svelte';

const { page } = vi.hoisted(() => ({ page: { url: new URL('http://tarnis.local/') } }));
vi.mock('$app/state', () => ({ page }));

beforeEach(() => sessionStorage.clear());

test.each([
  ['/wrongbook', false, true],
  ['/wrongbook', true, false],
  ['/wrongbook/12', true, true],
  ['/control/users/overview', false, false],
])('at %s, on a phone: %s, there is a way back: %s', async (path, phone, offered) => {
  page.url = new URL(path, page.url);
  mobile.set(phone);
  const screen = await render(TnPageHeader, { title: 'Wrongbook' });
  await expect.element(screen.getByRole('heading', { level: 1 })).toBeVisible();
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
  expect(values()[0]).not.toBe('87.5');
  await expect.poll(values).toEqual(['87.5', '1,234 pts', 'N/A']);
  await first.unmount();

  const again = await render(TnMetricGrid, { cards });
  expect(again.container.querySelector('.tn-stat-value')).toHaveTextContent('87.5');
  expect(again.container.querySelector('[data-reveal]')).toBeNull();
});

test('the end of a list asks for more while it is seen, and rests after a failure', async () => {
  const onVisible = vi.fn<() => unknown>();
  const screen = await render(Loader, { onVisible, repeatDelay: 20 });
  await expect.poll(() => onVisible.mock.calls.length).toBeGreaterThan(2);

  onVisible.mockRejectedValue('Offline');
  await expect.element(screen.getByText('Offline')).toBeVisible();
  const asked = onVisible.mock.calls.length;
  await new Promise((resolve) => setTimeout(resolve, 80));
  expect(onVisible).toHaveBeenCalledTimes(asked);

  onVisible.mockResolvedValue(undefined);
  await screen.getByRole('button', { name: 'Retry' }).click();
  await expect.poll(() => onVisible.mock.calls.length).toBeGreaterThan(asked + 1);
  await expect.element(screen.getByRole('alert')).not.toBeInTheDocument();
});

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
