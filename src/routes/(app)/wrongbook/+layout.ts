/*
 * Closes the section only on an explicit `false`; a missing config leaves it open.
 */
import { section } from '#app/pageInfo.ts';

export const load = section({
  mayOpen: (_user, config) => config?.capabilities?.wrongbook !== false,
});
