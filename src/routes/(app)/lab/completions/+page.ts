/*
 * Gives the completions page of the playground its title.
 */
import { page } from '#app/pageInfo.ts';

export const load = page('Completions • Playground');
