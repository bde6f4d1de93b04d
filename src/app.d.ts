declare module 'virtual:catalog/*' {
  const catalog: Record<string, string>;
  export default catalog;
}

declare module 'virtual:startup' {
  const parts: Record<string, string>;
  export default parts;
}

declare module 'virtual:emojis' {
  /** The short codes by emoji key, the stored one first, and the keys of each group. */
  const emojis: {
    shortcodes: Record<string, string | string[]>;
    groups: Record<string, string[]>;
  };
  export default emojis;
}

declare module 'virtual:emojis/chinese' {
  const names: Record<string, string>;
  export default names;
}
