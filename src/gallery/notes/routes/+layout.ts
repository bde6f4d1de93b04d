import { section } from '#app/pageInfo.ts';

/** The name of all pages below, and their door. */
export const load = section({
  title: 'Reading Notes',
  mayOpen: (_user, config) => config?.capabilities?.reading_notes !== false,
});
