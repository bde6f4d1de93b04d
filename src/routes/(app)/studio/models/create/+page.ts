/*
 * Titles the page for creating models and admits only `admins`.
 */
import { admins, page } from '#app/pageInfo.ts';

export const load = page('Models', { mayOpen: admins });
