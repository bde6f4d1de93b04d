/*
 * Draws a chart in a worker started for it alone and hands back the SVG as a promise. The theme's
 * colours are read here and sent along, since a worker has no document. Messages from the worker
 * either reset the count of silent seconds or settle the promise, and whatever settles it first
 * also ends the worker.
 */
import type { Config } from 'vega';
import { textKey } from '#base/textKey.ts';
import type { ChartAnswer } from '#content/code/chartWorker.ts';
import type { Chart } from '#content/code/drawChart.ts';
import { themeToken } from '#content/code/themeToken.ts';

function chartLook(): Config {
  // Read at each call, so a chart drawn after a change of theme gets the new colours.
  const [text, muted, line] = ['--tn-text', '--tn-text-muted', '--tn-border'].map(themeToken);
  const series = Array.from({ length: 8 }, (_, index) => themeToken(`--tn-series-${index + 1}`));
  const font = 'sans-serif';
  const words = {
    labelColor: muted,
    titleColor: text,
    labelFont: font,
    titleFont: font,
    labelFontSize: 12,
    titleFontSize: 12,
    labelLimit: 400,
    titlePadding: 8,
  };
  return {
    background: 'transparent',
    range: { category: series },
    view: { stroke: null, discreteWidth: { step: 36 } },
    ...Object.fromEntries(
      ['bar', 'line', 'area', 'point', 'rect', 'arc'].map((mark) => [mark, { color: series[0] }]),
    ),
    axis: { domainColor: muted, gridColor: line, tickColor: line, ...words },
    legend: words,
    title: { color: text, subtitleColor: muted, font },
    style: { 'guide-label': { fill: muted }, 'group-title': { fill: text } },
  } as Config;
}

/** Seconds without a sign of life after which a chart is given up. */
const LONGEST_SILENCE = 5;

/** A chart is drawn beside the page, which goes on whatever it computes. */
export function renderChartSvg(specification: string, language: string): Promise<string> {
  const chart: Chart = { specification, language, look: chartLook(), origin: location.origin };
  const worker = new Worker(new URL('./chartWorker.ts', import.meta.url), { type: 'module' });
  const { promise, resolve, reject } = Promise.withResolvers<string>();
  // Adding 1 to -Infinity changes nothing, so the time until the worker's first message does not
  // count as silence.
  let silence = -Infinity;
  const watch = setInterval(() => {
    silence += 1;
    // After a message the count starts at 0, so the sixth tick without another one gives up.
    if (silence > LONGEST_SILENCE) reject(new Error(textKey('It takes too long to compute')));
  }, 1000);
  worker.onmessage = ({ data: { svg, failure } }: MessageEvent<ChartAnswer>) => {
    silence = 0;
    // Compared with undefined, so that an empty drawing counts as an answer too; a message with
    // neither field only resets the silence.
    if (svg !== undefined) resolve(svg);
    else if (failure) reject(new Error(failure));
  };
  worker.onerror = ({ message }) => reject(message);
  worker.postMessage(chart);
  // Runs after success and failure alike; without it the timer and a worker still computing would
  // go on.
  return promise.finally(() => {
    clearInterval(watch);
    worker.terminate();
  });
}
