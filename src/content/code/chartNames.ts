import * as vega from 'vega';
import type { ChartPart } from '#content/code/drawChart.ts';

/** An item of a drawn chart, as far as names are concerned. */
interface Item {
  role?: string;
  items?: Item[];
  orient?: string;
  datum?: { scale?: string };
  text?: string;
  x?: number;
}

interface Names {
  scale: string;
  count: number;
  /** The longest name, and the way from one to the next, in pixels. */
  width: number;
  step: number;
}

const GAP = 10;
/** Names stand side by side where that leaves the chart narrower than this, else aslant. */
const WIDEST = 640;
/** Lines aslant need so much room. */
const SLANTED_STEP = 18;
/** More names than that are a scale of their own, such as days: some may go. */
const MOST_NAMES = 60;

const within = <Whole extends { marks?: Whole[] }>(part: Whole): Whole[] => [
  part,
  ...(part.marks ?? []).flatMap(within),
];

function* axisItems(item: Item): Generator<Item> {
  for (const inner of item.items ?? []) {
    if (item.role === 'axis') yield inner;
    else yield* axisItems(inner);
  }
}

/** The names below or above the bars, axis by axis. */
function readNames(view: vega.View): Names[] {
  const { root } = view.scenegraph() as unknown as { root: Item };
  return Array.from(axisItems(root)).flatMap(({ orient, datum, items = [] }) => {
    const labels = items.find(({ role }) => role === 'axis-label')?.items ?? [];
    if (!/^(?:bottom|top)$/.test(orient ?? '') || !datum?.scale || labels.length < 2) return [];
    const [first, second] = labels.map(({ x = 0 }) => x).toSorted((a, b) => a - b);
    const widths = labels.map((label) => textWidth(label, String(label.text ?? '')));
    const [count, width] = [labels.length, Math.ceil(Math.max(...widths)) + GAP];
    return [{ scale: datum.scale, count, width, step: second - first }];
  });
}

const { textMetrics } = vega as unknown as {
  textMetrics: { width: (item: object, text: string) => number };
};
const textWidth = (item: object, text: string) => textMetrics.width(item, text);

/** Lets every name of a bar be read, and tells whether something had to change for that. */
export function makeRoomForNames(chart: ChartPart, view: vega.View): boolean {
  const parts = within(chart);
  const isNamed = (name: string) =>
    parts.some(({ scales }) =>
      scales?.some((scale) => scale.name === name && /^(?:band|point)$/.test(scale.type ?? '')),
    );
  const crowded = readNames(view).filter(
    ({ scale, count, width, step }) => isNamed(scale) && width > step && count <= MOST_NAMES,
  );
  for (const { scale, count, width, step } of crowded) {
    const axes = parts
      .flatMap((part) => part.axes ?? [])
      .filter((axis) => axis.scale === scale && /^(?:bottom|top)$/.test(String(axis.orient)));
    const free = chart.signals?.find(({ name }) => name === `${scale}_step`) as
      { value?: number } | undefined;
    const isStraight = free?.value !== undefined && width * count <= WIDEST;
    if (free?.value !== undefined) free.value = isStraight ? width : Math.max(step, SLANTED_STEP);
    else if (step < SLANTED_STEP && typeof chart.width === 'number')
      chart.width *= SLANTED_STEP / step;
    for (const axis of axes) {
      axis.labelOverlap = false;
      if (!isStraight && !axis.labelAngle) Object.assign(axis, slanted(String(axis.orient)));
    }
  }
  return crowded.length > 0;
}

const slanted = (orient: string): Partial<vega.Axis> => ({
  labelAngle: -40,
  labelAlign: orient === 'top' ? 'left' : 'right',
  labelBaseline: orient === 'top' ? 'bottom' : 'top',
});
