import * as vega from 'vega';
import { type Chart, drawChart } from '#content/code/drawChart.ts';

/** What the page hears: signs of life without content, and one answer. */
export interface ChartAnswer {
  svg?: string;
  failure?: string;
}

const tell = (answer: ChartAnswer) => postMessage(answer);

// Beside the page there is no element to measure words with.
const canvas = new OffscreenCanvas(1, 1).getContext('2d')!;
const { textMetrics, font } = vega as unknown as {
  textMetrics: { width: (item: object, text: string) => number };
  font: (item: object) => string;
};
textMetrics.width = (item, text) => {
  canvas.font = font(item);
  return canvas.measureText(text).width;
};

tell({});
setInterval(() => tell({}), 500);

onmessage = ({ data }: MessageEvent<Chart>) =>
  drawChart(data).then(
    (svg) => tell({ svg }),
    (error) => tell({ failure: error instanceof Error ? error.message : String(error) }),
  );
