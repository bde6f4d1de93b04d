// The one page that is rendered ahead: visitors see it before the client has started.
export const ssr = true;
export const prerender = true;
