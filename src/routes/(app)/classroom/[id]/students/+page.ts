/*
 * Redirects to the students tab of the classroom, encoding its id again.
 */
import { redirect } from '@sveltejs/kit';

export const load = ({ params }: { params: { id: string } }) =>
  redirect(302, `/classroom/${encodeURIComponent(params.id)}?tab=students`);
