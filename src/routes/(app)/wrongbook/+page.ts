/*
 * Titles the wrongbook's first page, without a way back on phones.
 */
import { page } from '#app/pageInfo.ts';

export const load = page({ title: 'Wrongbook', noBack: 'on phones' });
