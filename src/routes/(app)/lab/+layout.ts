/*
 * Sets `admins` as the condition for opening the whole lab section.
 */
import { admins, section } from '#app/pageInfo.ts';

export const load = section({ mayOpen: admins });
