import { claimWindowToolbarContext, releaseWindowToolbarContext } from '#app/stores.ts';

/** Names a page in the window's toolbar, where that isn't the title of its route. */
export function showToolbarTitle(title: () => string) {
  const self = {};
  $effect(() => claimWindowToolbarContext(self, { kind: 'title', label: title() }));
  $effect(() => () => releaseWindowToolbarContext(self));
}
