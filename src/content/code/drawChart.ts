import * as vega from 'vega';
import { expressionInterpreter } from 'vega-interpreter';
import { compile, type Config, type TopLevelSpec } from 'vega-lite';
import { textKey } from '#base/textKey.ts';
import { makeRoomForNames } from '#content/code/chartNames.ts';

/** Draws charts without a page; `charts.ts` says where. */

export interface Chart {
  /** The JSON between the fences. */
  specification: string;
  /** The word after the opening fence: it says how to read what names no schema. */
  language: string;
  look: vega.Config;
  /** Where addresses without a host begin. */
  origin: string;
}

/** A chart or a part of it, as far as it is looked at here. */
export interface ChartPart extends Omit<vega.Spec, 'marks'> {
  marks?: ChartPart[];
}

const NO_DATA = textKey('Its data could not be loaded');

/** The width of a column of text. */
const COLUMN = 560;

function readChart({ specification, language, look }: Chart): ChartPart {
  const written = JSON.parse(specification);
  if (!/vega-lite/i.test(written.$schema ?? language)) return written;
  if (written.width === 'container') written.width = COLUMN;
  if (written.height === 'container') delete written.height;
  // Names stand upright where they have room.
  const config = { ...look, axisX: { labelAngle: 0 } } as Config;
  return compile(written as TopLevelSpec, { config }).spec as ChartPart;
}

/** Data that has a name and nothing else comes from a program around the chart, and there is none. */
const lacksData = ({ data }: ChartPart) =>
  Array.isArray(data) && data.some((source) => Object.keys(source).join() === 'name');

/** A chart may wait so long for its data, in milliseconds. */
const PATIENCE = 20_000;

/**
 * Charts may show what the web shows to everyone, and nothing that the reader's session opens: they could
 * pass it on in the address of a picture.
 */
function openLoader(origin: string): vega.Loader {
  const signal = AbortSignal.timeout(PATIENCE);
  const loader = vega.loader({
    baseURL: origin,
    mode: 'http',
    http: { credentials: 'omit', signal },
  });
  const load = loader.load.bind(loader);
  const loaded = new Map<string, Promise<string>>();
  loader.load = async (address, options) => {
    loaded.set(address, loaded.get(address) ?? load(address, options));
    const content = await loaded.get(address)!;
    // For what it has not, a server often answers with a page.
    if (/^\s*<!doctype html/i.test(String(content))) throw new Error('Not found');
    return content;
  };
  return loader;
}

async function run(chart: ChartPart, look: vega.Config, loader: vega.Loader) {
  let isWhole = true;
  const silent = () => logger;
  const logger = {
    level: silent,
    error: silent,
    warn(problem: unknown) {
      if (/^(?:Loading|Data ingestion) failed/.test(String(problem))) isWhole = false;
      return logger;
    },
    info: silent,
    debug: silent,
  } as unknown as vega.LoggerInterface;
  const runtime = vega.parse(chart as vega.Spec, look, { ast: true });
  const view = new vega.View(runtime, {
    renderer: 'none',
    loader,
    logger,
    expr: expressionInterpreter,
  });
  await view.runAsync();
  if (!isWhole) throw new Error(NO_DATA);
  return view;
}

/** The text of the chart's SVG. */
export async function drawChart(chart: Chart): Promise<string> {
  const part = readChart(chart);
  if (lacksData(part)) throw new Error(NO_DATA);
  const loader = openLoader(chart.origin);
  const view = await run(part, chart.look, loader);
  return makeRoomForNames(part, view)
    ? (await run(part, chart.look, loader)).toSVG()
    : view.toSVG();
}
