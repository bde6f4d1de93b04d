import {
  autoUpdate,
  computePosition,
  flip,
  offset,
  type Placement,
  shift,
  type VirtualElement,
} from '@floating-ui/dom';
import { untrack } from 'svelte';
import type { Attachment } from 'svelte/attachments';
import { popoverHome } from '#components/common/overlayPopovers.ts';

interface Place {
  /** Whose dialog, if any, the box lies above. */
  text: Element | null;
  anchor: Element | VirtualElement;
  placement: Placement;
  /** Pixels along the anchor and away from it. */
  distance: [along: number, away: number];
  /** Tells when the anchor has moved without the page, and gives the way to stop that. */
  heed?: (hasMoved: () => void) => () => void;
}

/** Keeps a box beside its place in a text that may scroll, and above the dialog around it. */
export const floatBeside =
  ({ text, anchor, placement, distance: [along, away], heed }: Place): Attachment<HTMLElement> =>
  (box) => {
    popoverHome(text).append(box);
    box.style.position = 'fixed';
    const place = async () => {
      const { x, y } = await computePosition(anchor, box, {
        strategy: 'fixed',
        placement,
        middleware: [offset({ mainAxis: away, crossAxis: along }), flip(), shift({ padding: 8 })],
      });
      Object.assign(box.style, { left: `${x}px`, top: `${y}px` });
    };
    // Where the text reads its state, the box isn't made anew when that changes.
    const stop = untrack(() => autoUpdate(anchor, box, () => void place()));
    const leave = heed?.(() => void place());
    return () => {
      stop();
      leave?.();
      box.remove();
    };
  };
