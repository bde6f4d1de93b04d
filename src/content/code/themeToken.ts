/** The value of a token now: renderers compute with colours, so they take no variables. */
export const themeToken = (name: string) =>
  getComputedStyle(document.documentElement).getPropertyValue(name).trim();
