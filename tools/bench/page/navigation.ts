/** Stands in for the router: nothing on this page leads anywhere. */
export const goto = () => Promise.resolve();
export const page = { url: new URL(location.href), params: {} };
