/*
 * Titles the moments preview and shows it in phone style.
 */
import { page } from '#app/pageInfo.ts';

export const load = page({ title: 'Moments', phoneStyle: true });
