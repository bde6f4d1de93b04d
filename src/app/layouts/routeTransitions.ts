import { on } from 'svelte/events';
import { beforeNavigate, onNavigate } from '$app/navigation';
import { askForPage } from '#api/askedAhead.ts';
import { flushDeferredCommits } from '#app/deferredCommits.ts';
import { isTextField } from '#app/keyboardCore.ts';
import {
  beginRouteTransition,
  canUseViewTransitions,
  endRouteTransition,
  markViewTransitionSupport,
  pageChange,
  routeDirection,
} from '#app/motion.ts';
import { hasOpenModal } from '#app/overlayStack.ts';
import { isPressedBack, stayHere } from '#app/stayHere.ts';
import { resetKeyboardClasses } from '#app/viewportKeyboard.ts';
import { pressEscape } from '#app/viewportOverlays.ts';
import { holdsOpenPopover } from '#components/common/overlayPopovers.ts';

/**
 * While the browser takes its pictures, presses reach the document alone, and so does one that ends only then. What
 * stands around the pages gets them afterwards; nobody has meant what is new there.
 */
function passOnPresses({ ready }: ViewTransition, isOver: Promise<unknown>) {
  const presses: MouseEvent[] = [];
  let isReady = false;
  const passOn = () => {
    isReady = true;
    for (const press of presses.splice(0)) {
      const meant = document.elementFromPoint(press.clientX, press.clientY);
      if (!meant?.closest('.tn-route-content'))
        meant?.dispatchEvent(new MouseEvent(press.type, press));
    }
  };
  const keep = (event: MouseEvent) => {
    if (!event.isTrusted || event.target !== document.documentElement) return;
    presses.push(event);
    if (isReady) passOn();
  };
  const releases = (['click', 'dblclick'] as const).map((type) => on(document, type, keep));
  ready.then(passOn, passOn);
  void isOver.then(() => releases.forEach((release) => release()));
}

/** What happens around every change of page. Called while the root layout is created. */
export function followNavigation() {
  if (typeof document !== 'undefined') markViewTransitionSupport();

  beforeNavigate((navigation) => {
    // The browser's Back closes what lies on top first, as the back button of the mobile shell does.
    const isCovered = hasOpenModal() || holdsOpenPopover(document.body);
    if (isPressedBack(navigation) && isCovered && pressEscape()) return stayHere(navigation);
    const { from, to, shallow } = navigation;
    void flushDeferredCommits();
    if (!to || shallow || to.url.pathname === from?.url.pathname) return;
    const focused = document.activeElement;
    if (isTextField(focused)) focused.blur();
    resetKeyboardClasses();
  });

  onNavigate(({ from, to, type, shallow, complete }) => {
    if (to && !shallow && to.url.pathname !== from?.url.pathname) askForPage(to.url.pathname);
    // The picture of the changing page would lie over an open dialog.
    if (!to || shallow || !canUseViewTransitions() || hasOpenModal()) return;
    const source = from?.url.pathname ?? location.pathname;
    beginRouteTransition(routeDirection(source, to.url.pathname, type));

    return new Promise<void>((proceed) => {
      const swap = () => {
        proceed();
        // A navigation that fails tells about it itself.
        return complete.catch(() => {});
      };
      try {
        const transition = document.startViewTransition(swap);
        // A transition that the browser skips, in a hidden tab for instance, is no failure.
        pageChange.isOver = transition.finished.catch(() => {}).finally(endRouteTransition);
        passOnPresses(transition, pageChange.isOver);
      } catch {
        endRouteTransition();
        proceed();
      }
    });
  });
}
