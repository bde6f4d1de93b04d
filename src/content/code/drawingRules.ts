import type { Config } from 'dompurify';

/** What a drawing may hold: shapes, filters and their styles, nothing that runs or loads. */
export const drawingRules: Config & { RETURN_DOM_FRAGMENT?: false; RETURN_DOM?: false } = {
  USE_PROFILES: { svg: true, svgFilters: true },
  WHOLE_DOCUMENT: false,
  SANITIZE_DOM: true,
  ADD_TAGS: ['style'],
  ADD_ATTR: (
    'class style id data-* viewBox preserveAspectRatio markerWidth markerHeight markerUnits refX refY ' +
    'orient href xlink:href dominant-baseline text-anchor clipPathUnits filterUnits patternUnits ' +
    'patternContentUnits maskUnits role aria-label aria-labelledby aria-hidden tabindex'
  ).split(' '),
};
