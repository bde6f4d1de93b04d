/*
 * Titles the person's own page, without a way back on phones.
 */
import { page } from '#app/pageInfo.ts';

export const load = page({ title: 'Me', noBack: 'on phones' });
