/**
 * Turns server rendering off for the routes under this layout.
 */
export const ssr = false;
