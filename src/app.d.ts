declare module 'virtual:catalog/*' {
  const catalog: Record<string, string>;
  export default catalog;
}

declare module 'virtual:startup' {
  const parts: Record<string, string>;
  export default parts;
}
