/*
 * Redirects to the person's community profile, encoding the id again.
 */
import { redirect } from '@sveltejs/kit';
import type { PageLoad } from './$types.js';

export const load: PageLoad = ({ params }) =>
  redirect(307, `/community/profile/${encodeURIComponent(params.userId)}`);
