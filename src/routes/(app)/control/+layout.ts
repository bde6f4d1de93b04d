/*
 * Titles the admin section and lets `admins` decide who may open it.
 */
import { admins, page } from '#app/pageInfo.ts';

export const load = page({ title: 'Admin Panel', mayOpen: admins, noBack: 'anywhere' });
