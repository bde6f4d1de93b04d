/** What `build.ts` gives to `page.ts`. */
declare module 'virtual:built-ins';
declare module 'virtual:page' {
  // The HTML that stood behind the marked script of the start-up page, as one string.
  const page: string;
  export default page;
}

declare module 'css-has-pseudo/browser' {
  export default function cssHasPseudo(page: Document, options: { forcePolyfill: boolean }): void;
}
