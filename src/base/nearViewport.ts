/** Who is near the part of the page that can be seen. */

interface Report {
  /** Always called on the way out, before the delay: the layout is known, and may be measured. */
  leaving?: () => void;
  /** A way out counts only after the delay, so that flicker at the edge changes nothing. */
  changed: (near: boolean) => void;
}

/** Browsers that cannot widen the scrollers between element and page need the nearest one as root. */
const widensScrollers =
  typeof IntersectionObserver !== 'undefined' && 'scrollMargin' in IntersectionObserver.prototype;

function observerRoot(element: Element): Element | null {
  if (widensScrollers) return null;
  for (let parent = element.parentElement; parent; parent = parent.parentElement) {
    const scrolls = /auto|scroll/.test(getComputedStyle(parent).overflowY);
    if (scrolls && parent.scrollHeight > parent.clientHeight) return parent;
  }
  return null;
}

/** One observer a scroller for all elements of a kind. A column that is pushed aside stays near. */
export function createViewportWatch(margin: number, hideDelay: number) {
  const area = `${margin}px`;
  const reports = new WeakMap<Element, (near: boolean) => void>();
  const observers = new WeakMap<object, IntersectionObserver>();

  function observerFor(root: Element | null) {
    const key = root ?? document;
    let observer = observers.get(key);
    if (!observer) {
      observer = new IntersectionObserver(
        (entries) => {
          for (const { target, isIntersecting } of entries) reports.get(target)?.(isIntersecting);
        },
        { root, rootMargin: area, scrollMargin: area } as IntersectionObserverInit,
      );
      observers.set(key, observer);
    }
    return observer;
  }

  return function watch(element: Element, { leaving, changed }: Report): () => void {
    if (typeof IntersectionObserver === 'undefined') {
      changed(true);
      return () => {};
    }
    let hiding: ReturnType<typeof setTimeout> | undefined;
    reports.set(element, (near) => {
      if (near) {
        clearTimeout(hiding);
        hiding = undefined;
        changed(true);
        return;
      }
      leaving?.();
      hiding ??= setTimeout(() => changed(false), hideDelay);
    });
    const observer = observerFor(observerRoot(element));
    observer.observe(element);
    return () => {
      clearTimeout(hiding);
      reports.delete(element);
      observer.unobserve(element);
    };
  };
}
