/*
 * Redirects to the community tab of the notification center.
 */
import { redirect } from '@sveltejs/kit';

export const load = () => redirect(307, '/notifications-center?tab=community');
