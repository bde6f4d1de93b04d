/*
 * Gives all pages of the community section the phone style.
 */
import { section } from '#app/pageInfo.ts';

export const load = section({ phoneStyle: true });
