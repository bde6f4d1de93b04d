import { beforeNavigate, onNavigate } from '$app/navigation';
import { askForPage } from '#api/askedAhead.ts';
import { flushDeferredCommits } from '#app/deferredCommits.ts';
import { isTextField } from '#app/keyboardCore.ts';
import {
  beginRouteTransition,
  canUseViewTransitions,
  endRouteTransition,
  markViewTransitionSupport,
  routeDirection,
} from '#app/motion.ts';
import { hasOpenModal } from '#app/overlayStack.ts';
import { isPressedBack, stayHere } from '#app/stayHere.ts';
import { resetKeyboardClasses } from '#app/viewportKeyboard.ts';
import { pressEscape } from '#app/viewportOverlays.ts';
import { holdsOpenPopover } from '#components/common/overlayPopovers.ts';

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
        transition.ready.catch(() => {});
        transition.finished.catch(() => {}).finally(endRouteTransition);
      } catch {
        endRouteTransition();
        proceed();
      }
    });
  });
}
