declare module 'virtual:catalog/*' {
  const catalog: Record<string, string>;
  export default catalog;
}
