/** An invented topographic sheet, drawn from a seed: the same seed always gives the same land. */
export const CONTOUR_MAP_WIDTH = 1200;
export const CONTOUR_MAP_HEIGHT = 800;

export interface Hill {
  x: number;
  y: number;
  rings: number;
  /** Radius of the innermost ring, and how much each further one adds. */
  base: number;
  step: number;
  /**
   * Widens the rings sideways only; their height stays as the radius gives it.
   */
  stretch: number;
  /** How far the seed may move the hill. */
  jitter?: number;
}

export interface ContourRing {
  d: string;
  major: boolean;
}

type Point = [x: number, y: number];
type Random = () => number;

const HILLS: Hill[] = [
  { x: 250, y: 250, rings: 7, base: 26, step: 30, stretch: 1.3 },
  { x: 940, y: 560, rings: 6, base: 24, step: 34, stretch: 1.15 },
  { x: 1070, y: 150, rings: 3, base: 18, step: 28, stretch: 1.2 },
  { x: 560, y: 700, rings: 3, base: 30, step: 30, stretch: 1.5 },
];
/**
 * Counts from the start of HILLS, so the order of that list decides which hills get a peak.
 */
const HILLS_WITH_PEAK = 2;
const RING_POINTS = 22;

/**
 * Keeps each sheet for as long as the page runs. Callers with the same seed share one object, so
 * nobody may change it.
 */
const sheets = new Map<number, ReturnType<typeof drawSheet>>();

export function buildContourMap(seed: number) {
  const sheet = sheets.get(seed) ?? drawSheet(seed);
  sheets.set(seed, sheet);
  return sheet;
}

function drawSheet(seed: number) {
  const random = mulberry32(seed);
  const contours: ContourRing[] = [];
  const peaks: { x: number; y: number; label: string }[] = [];
  for (const [index, hill] of HILLS.entries()) {
    const { centre, rings } = drawHill(hill, random);
    contours.push(...rings);
    // Leaves before the draw for the label: a hill without a peak uses up no number, and the next
    // hill's shape depends on that.
    if (index >= HILLS_WITH_PEAK) continue;
    const [x, y] = centre.map(Math.round);
    // Heights run from 800 to 2500.
    peaks.push({ x, y, label: String(Math.round(800 + random() * 1700)) });
  }

  // Seed 7 gives 107 east and 22 + 7 = 29 north, the lowest degrees on the two edges.
  const east = 100 + (seed % 23);
  const north = 22 + (seed % 17);
  // Each call draws anew. The template below asks for the northern minutes first, then the eastern
  // ones.
  const minutes = () => String(Math.floor(random() * 60)).padStart(2, '0');
  return {
    contours,
    peaks,
    ticksTop: [0, 1, 2, 3].map((degree) => `${east + degree}°E`),
    ticksLeft: [2, 1, 0].map((degree) => `${north + degree}°N`),
    coordinate: `N ${north + 1}°${minutes()}′ · E ${east + 1}°${minutes()}′`,
  };
}

/**
 * Starts a fresh generator for this one hill and keeps nothing, unlike buildContourMap.
 */
export function hillContourRings(hill: Hill, seed: number): ContourRing[] {
  return drawHill(hill, mulberry32(seed)).rings;
}

/** The published Mulberry32 generator: numbers from 0 up to 1. */
function mulberry32(seed: number): Random {
  let state = seed;
  return () => {
    // The shift by zero brings the sum back into unsigned 32 bits.
    state = (state + 0x6d2b79f5) >>> 0;
    // Math.imul keeps the low 32 bits of the product, which an ordinary multiplication would round
    // away.
    let t = Math.imul(state ^ (state >>> 15), state | 1);
    t ^= t + Math.imul(t ^ (t >>> 7), t | 61);
    return ((t ^ (t >>> 14)) >>> 0) / 2 ** 32;
  };
}

/** The order of the random draws is part of the picture. */
function drawHill(hill: Hill, random: Random) {
  const { jitter = 1, stretch } = hill;
  const spread = (range: number) => (random() - 0.5) * range;
  // With a jitter of 1 the centre moves at most 35 across and 25 down or up. A jitter of 0 holds
  // it still but draws as many numbers.
  const centre: Point = [hill.x + spread(70 * jitter), hill.y + spread(50 * jitter)];
  const drift: Point = [spread(10), spread(8)];
  // Whole frequencies bring each wave back to its start after a full turn, so the ring closes
  // without a step. Higher ones get a smaller amplitude.
  const waves = [2, 3, 5].map((frequency) => {
    const amplitude = (0.05 + random() * 0.08) / Math.sqrt(frequency - 1);
    return { frequency, amplitude, phase: random() * 2 * Math.PI };
  });

  const rings = Array.from({ length: hill.rings }, (_, ring) => {
    const radius = hill.base + ring * hill.step;
    // Outer rings waver more: the seventh has a growth of 1.3.
    const growth = 1 + ring * 0.05;
    const points = Array.from({ length: RING_POINTS }, (_, index): Point => {
      const angle = (index / RING_POINTS) * 2 * Math.PI;
      let reach = radius;
      for (const { frequency, amplitude, phase } of waves)
        reach += radius * amplitude * growth * Math.sin(frequency * angle + phase);
      return [
        centre[0] + ring * drift[0] + Math.cos(angle) * reach * stretch,
        centre[1] + ring * drift[1] + Math.sin(angle) * reach,
      ];
    });
    return { d: smoothPath(points), major: ring % 3 === 2 };
  });
  return { centre, rings };
}

/** A closed Catmull-Rom spline through the points, written as Bézier curves. */
function smoothPath(points: Point[]): string {
  // Wraps around the ring: with 22 points, -1 is the last one and 22 the first.
  const at = (index: number) => points[(index + points.length) % points.length];
  const write = (x: number, y: number) => `${x.toFixed(1)} ${y.toFixed(1)}`;
  const curves = points.map((from, index) => {
    // Each curve runs between two neighbours; the points before and after them set its direction
    // at both ends, so adjoining curves meet without a corner.
    const [before, to, after] = [at(index - 1), at(index + 1), at(index + 2)];
    const leave = write(from[0] + (to[0] - before[0]) / 6, from[1] + (to[1] - before[1]) / 6);
    const arrive = write(to[0] - (after[0] - from[0]) / 6, to[1] - (after[1] - from[1]) / 6);
    return `C${leave} ${arrive} ${write(...to)}`;
  });
  return `M${write(...points[0])}${curves.join('')}Z`;
}
