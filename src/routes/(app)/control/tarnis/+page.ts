/*
 * Gives the page of teaching permissions its title, within the admin section.
 */
import { page } from '#app/pageInfo.ts';

export const load = page('Teaching permissions');
