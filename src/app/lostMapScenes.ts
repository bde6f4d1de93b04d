/*
 * Describes the map on the error pages as data: SVG paths for the drawing, and marks that are laid
 * over it as elements of their own. A scene's id picks its obstacles and marks, and the routes and
 * the marker for the present place are added to every scene. Both layers use the same coordinates,
 * which lostMapMarkStyle turns into percentages, so the marks keep their places when the drawing
 * is scaled.
 */
import type { ErrorScene } from '#app/errorScenes.ts';
import { textKey } from '#base/textKey.ts';

/**
 * The units of all coordinates here. Another size would shift the marks against the paths unless
 * the drawing's own view box changes with it.
 */
export const LOST_MAP_SCENE_WIDTH = 560;
export const LOST_MAP_SCENE_HEIGHT = 400;

type SceneId = ErrorScene['id'];
interface Position {
  x: number;
  y: number;
}
export interface ScenePath {
  d: string;
  className: string;
}
/** Something that lies over the drawing. It says a translated text, a fixed one, or nothing. */
export interface SceneMark {
  className: string;
  at: Position;
  textKey?: string;
  text?: string;
}

/**
 * The inked route starts at this point too, but has it written out in its path: move both
 * together.
 */
const HERE = { x: 86, y: 300 };
const COMPASS = { x: 442, y: 132 };

/**
 * The two parts meet at 380 160, where the inked one ends and the rest of the way begins.
 */
const ROUTES: ScenePath[] = [
  { className: 'tn-lost-map__route-rest', d: 'M380 160C418 140 458 112 512 84' },
  {
    className: 'tn-lost-map__route-ink',
    d: 'M86 300C150 304 168 236 232 226S330 186 380 160',
  },
];

/** Drawn when they are shown: every page loads this file. */
const OBSTACLES: Partial<Record<SceneId, () => Record<string, string>>> = {
  // The lamp's centre is 4 above the top of the post, so with a radius of 4.5 it just touches it.
  // Boom and stripes are the same line twice, for two styles.
  gate: () => ({
    'gate-base': 'M380 200H406',
    'gate-post': 'M393 198V116',
    'gate-boom': 'M393 124L512 100',
    'gate-stripes': 'M393 124L512 100',
    'gate-lamp': circlePath({ x: 393, y: 112 }, 4.5),
  }),
  // Ring, ticks and the needle among the marks share one centre, so that the needle turns in the
  // middle.
  compass: () => ({
    'compass-ring': circlePath(COMPASS, 48),
    'compass-inner': circlePath(COMPASS, 38),
    'compass-ticks': compassTicks(COMPASS, 40, 47),
  }),
};

/**
 * Unlike the obstacles, every scene needs an entry here, if only an empty one: lostMapSceneMarks
 * spreads it unchecked.
 */
const MARKS: Record<SceneId, SceneMark[]> = {
  gate: [
    {
      className: 'tn-lost-map__tag',
      at: { x: 470, y: 108 },
      textKey: textKey('Tarnis Error — Pass tag'),
    },
  ],
  fog: [
    { className: 'tn-lost-map__fog tn-lost-map__fog--a', at: { x: 430, y: 132 } },
    { className: 'tn-lost-map__fog tn-lost-map__fog--b', at: { x: 500, y: 92 } },
    { className: 'tn-lost-map__pin tn-lost-map__pin--ghost', at: { x: 476, y: 128 } },
    { className: 'tn-lost-map__fog tn-lost-map__fog--c', at: { x: 516, y: 178 } },
  ],
  blank: [
    { className: 'tn-lost-map__void', at: { x: 462, y: 118 } },
    { className: 'tn-lost-map__pin', at: { x: 462, y: 126 } },
    {
      className: 'tn-lost-map__uncharted',
      at: { x: 462, y: 160 },
      textKey: textKey('Tarnis Error — Uncharted'),
    },
  ],
  compass: [
    { className: 'tn-lost-map__needle', at: COMPASS },
    { className: 'tn-lost-map__compass-north', at: { x: 442, y: 70 }, text: 'N' },
  ],
  folded: [],
};

const HERE_MARKS: SceneMark[] = [
  { className: 'tn-lost-map__radar', at: HERE },
  { className: 'tn-lost-map__pulse', at: HERE },
  {
    className: 'tn-lost-map__here-label',
    at: { x: 86, y: 330 },
    textKey: textKey('Tarnis Error — You are here'),
  },
];

/** The way so far, what stands in it, and the marker where it began, in drawing order. */
export function lostMapScenePaths(id: SceneId): ScenePath[] {
  // Fog, blank and folded have no obstacles and give an empty list. The keys become the ends of
  // class names, so renaming one loses its style.
  const obstacles = Object.entries(OBSTACLES[id]?.() ?? {}).map(([name, d]) => {
    return { className: `tn-lost-map__obstacle tn-lost-map__${name}`, d };
  });
  // SVG paints later paths over earlier ones, so the marker covers the start of the route.
  return [...ROUTES, ...obstacles, { className: 'tn-lost-map__here', d: circlePath(HERE, 7.5) }];
}

export function lostMapSceneMarks(id: SceneId): SceneMark[] {
  return [...MARKS[id], ...HERE_MARKS];
}

export function lostMapMarkClass(mark: SceneMark): string {
  const written = mark.text || mark.textKey ? ' tn-lost-map__mark--text' : '';
  return `tn-lost-map__mark ${mark.className}${written}`;
}

export function lostMapMarkStyle({ x, y }: Position): string {
  // The point 86, 300 becomes left 15.357% and top 75.000%.
  const percent = (part: number, whole: number) => ((part / whole) * 100).toFixed(3);
  return `left: ${percent(x, LOST_MAP_SCENE_WIDTH)}%; top: ${percent(y, LOST_MAP_SCENE_HEIGHT)}%;`;
}

/**
 * Two half circles, since an arc that ends where it starts isn't drawn. A radius of 7.5 around 86,
 * 300 starts at 78.5, goes 15 to the right and 15 back.
 */
function circlePath({ x, y }: Position, radius: number): string {
  const half = (width: number) => `a${radius} ${radius} 0 1 0 ${width} 0`;
  return `M${x - radius} ${y}${half(2 * radius)}${half(-2 * radius)}`;
}

/** Sixteen ticks; the four of the cardinal points reach further in. */
function compassTicks(centre: Position, inner: number, outer: number): string {
  return Array.from({ length: 16 }, (_, index) => {
    const angle = (index / 16) * 2 * Math.PI;
    const at = (radius: number) =>
      `${(centre.x + Math.cos(angle) * radius).toFixed(1)} ${(centre.y + Math.sin(angle) * radius).toFixed(1)}`;
    // Every fourth index is a cardinal point. For the compass above, index 0 runs from radius 34
    // to 47, that is from 476.0 to 489.0 at height 132.0; index 1 starts at radius 40.
    return `M${at(index % 4 ? inner : inner - 6)}L${at(outer)}`;
  }).join('');
}
