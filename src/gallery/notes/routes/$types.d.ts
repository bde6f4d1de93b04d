// SvelteKit writes this file for the routes of the client.
export type { LayoutLoad } from '@sveltejs/kit';
