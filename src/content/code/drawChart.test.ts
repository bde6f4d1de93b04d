/*
 * Draws small Vega and Vega-Lite charts through drawChart and inspects the SVG text. The cases
 * cover whether the names of bars stay visible, how the grammar is chosen, and how data is fetched
 * or fails. Only the data test replaces the global fetch, and the hook after each test restores
 * it.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { drawChart } from '#content/code/drawChart.ts';

afterEach(() => vi.unstubAllGlobals());

const draw = (specification: object, language = 'vega-lite') =>
  drawChart({
    specification: JSON.stringify(specification),
    language,
    look: {},
    origin: 'https://tarnis.cn',
  });

const subjects = ['数学与应用', '语文', '英语口语练习', '物理实验', '化学'];
const bars = (names: string[], more = {}) => ({
  data: { values: names.map((name, place) => ({ name, place })) },
  mark: 'bar',
  encoding: { x: { field: 'name', type: 'ordinal' }, y: { field: 'place', type: 'quantitative' } },
  ...more,
});

/** The names that can be seen. */
const shown = (svg: string, names: string[]) =>
  names.filter((name) => new RegExp(`<text(?![^>]*opacity="0")[^>]*>${name}<`).test(svg));

test.each([
  ['side by side', subjects, {}, false],
  ['aslant in a narrow chart', subjects, { width: 120 }, true],
  ['aslant where they are many', Array.from({ length: 40 }, (_, at) => `第 ${at} 单元`), {}, true],
])('all bars keep their names, %s', async (_, names, more, isAslant) => {
  const svg = await draw(bars(names, more));
  expect(shown(svg, names)).toEqual(names);
  // Slanted labels carry a turn of -40 degrees in the SVG, so its presence tells the two layouts
  // apart.
  expect(/rotate\(-40/.test(svg)).toBe(isAslant);
});

test('a chart without a schema is what its fence says, else what the schema says', async () => {
  const $schema = 'https://vega.github.io/schema/vega-lite/v5.json';
  // The fence says vega, but the schema names vega-lite and takes precedence, so the chart is
  // still compiled.
  expect(shown(await draw(bars(subjects, { $schema }), 'vega'), subjects)).toEqual(subjects);
  // Plain Vega marks without a schema: here the fence word decides, and the specification is used
  // as written.
  const grammar = {
    width: 9,
    height: 9,
    marks: [{ type: 'text', encode: { enter: { text: { value: 'a' } } } }],
  };
  expect(await draw(grammar, 'vega')).toContain('>a</text>');
});

test('data comes without the session of the reader, and a chart without data fails', async () => {
  const fetch = vi.fn(async () => Response.json([{ name: '甲', place: 7 }]));
  vi.stubGlobal('fetch', fetch);
  // A relative address, which the loader resolves against the chart's origin.
  const loading = bars([], { data: { url: 'marks.json' } });
  expect(shown(await draw(loading), ['甲'])).toEqual(['甲']);
  // One request is enough even when the chart is run a second time to make room for names, since
  // both runs share a loader that remembers each address.
  expect(fetch).toHaveBeenCalledExactlyOnceWith(
    'https://tarnis.cn/marks.json',
    expect.objectContaining({ credentials: 'omit' }),
  );

  const failure = 'Its data could not be loaded';
  // A web page with a success status in place of the file: the loader must reject it by its
  // doctype, or it would be parsed as CSV rows.
  fetch.mockImplementation(async () => new Response('<!DOCTYPE html><title>Tarnis</title>'));
  await expect(draw(bars([], { data: { url: 'marks.csv' } }))).rejects.toThrow(failure);
  fetch.mockRejectedValue(new TypeError('Failed to fetch'));
  await expect(draw(loading)).rejects.toThrow(failure);
  // No request is involved here: the data is only a name that nothing supplies.
  await expect(draw(bars([], { data: { name: 'marks' } }))).rejects.toThrow(failure);
});
