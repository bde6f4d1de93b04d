/*
 * Titles the knowledge base, which has no way back anywhere.
 */
import { page } from '#app/pageInfo.ts';

export const load = page('Knowledge Base', { noBack: 'anywhere' });
