import { afterNavigate, goto, type GotoOptions } from '$app/navigation';
import { leadThroughHistory } from '#app/stayHere.ts';

/** Older browsers count the pages of others too. */
const hasPageBefore = () => ('navigation' in window ? navigation.canGoBack : history.length > 1);

/** One page back, or to the fallback where this page was the first one of Tarnis in its tab. */
export function goBack(fallback: string) {
  if (hasPageBefore()) leadThroughHistory(-1);
  else void goto(fallback);
}

/**
 * For a page that another one has opened: leads back there, to where that page was scrolled. Made while
 * the page starts. Who has come by another way is led on instead.
 */
export function wayBack(): (path: string, options?: GotoOptions) => void {
  let opener = '';
  afterNavigate(({ from, type }) => {
    opener = from && type !== 'popstate' ? from.url.pathname + from.url.search : '';
  });
  return (path, options) => {
    if (path === opener) leadThroughHistory(-1);
    else void goto(path, { replace: true, ...options });
  };
}
