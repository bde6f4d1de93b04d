/** For the service; browsers take `characterReferences.browser.ts`, as package.json says. */
export { decodeHTMLStrict as decodeReferences } from 'entities/decode';
