/*
 * Titles the education console, which has no way back on phones.
 */
import { page } from '#app/pageInfo.ts';

export const load = page('Education Console', { noBack: 'on phones' });
