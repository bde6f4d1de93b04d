/*
 * Gives the first page of the admin section its own title.
 */
import { page } from '#app/pageInfo.ts';

export const load = page('Admin Overview');
