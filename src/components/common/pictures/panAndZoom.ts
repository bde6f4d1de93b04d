import panzoom, { type PanZoom, type PanZoomOptions } from 'panzoom';
import { prefersReducedMotion } from '#app/motion.ts';

/** Lets a picture be dragged and enlarged. Where motion is unwelcome it rests as soon as it is let go. */
export function panAndZoom(picture: HTMLElement, options?: PanZoomOptions): PanZoom {
  const still: PanZoomOptions = { smoothScroll: false, zoomDoubleClickSpeed: 1 };
  return panzoom(picture, {
    bounds: true,
    boundsPadding: 0.1,
    zoomSpeed: 0.065,
    ...(prefersReducedMotion() && still),
    ...options,
  });
}
