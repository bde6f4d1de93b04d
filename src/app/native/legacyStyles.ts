/**
 * Tests the web view for CSS features and marks the root element with classes for those that fail.
 * The two selector conditions must stay last, because they are also checked by themselves; a
 * failure there sets both classes.
 */
const CONDITIONS = [
  '(color: color-mix(in srgb, #000 50%, #fff))',
  '(color: oklch(50% 0.1 120))',
  '(height: 100dvh)',
  '(width: min(1px, 2px))',
  '(padding-inline: 1px)',
  '(inset: 0)',
  '(aspect-ratio: 1 / 1)',
  'selector(:is(*))',
  'selector(:where(*))',
];

const supports = (condition: string) => globalThis.CSS?.supports?.(condition) ?? false;

function hasFlexGap(): boolean {
  // Two empty children are 1px high together if the gap counts, else 0. CSS.supports can't tell,
  // since row-gap also belongs to grids.
  const column = document.createElement('div');
  column.style.cssText = 'display: flex; flex-direction: column; row-gap: 1px; position: absolute';
  column.append(document.createElement('div'), document.createElement('div'));
  document.body.append(column);
  const { scrollHeight } = column;
  column.remove();
  return scrollHeight === 1;
}

/** Tells the styles what an old phone's web view can't do. */
export function applyLegacyStyleSupport() {
  const { classList } = document.documentElement;
  if (!hasFlexGap()) classList.add('tn-legacy-flex-gap');
  if (!CONDITIONS.every(supports)) classList.add('tn-legacy-css');
  if (!CONDITIONS.slice(-2).every(supports)) classList.add('tn-legacy-selectors');
}
