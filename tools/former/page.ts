/**
 * The first thing that a browser of former years runs: what it lacks, then the start-up page, written in
 * place of the one it was reading.
 */
import 'virtual:built-ins';
import './platform.ts';
import { applyLegacyStyleSupport } from '#app/native/legacyStyles.ts';
import page from 'virtual:page';
import cssHasPseudo from 'css-has-pseudo/browser';
import 'focus-visible';
import { completeRegExp } from './lookBehind.ts';
import { translateQueries } from './selectors.ts';

completeRegExp();
if (!CSS.supports('selector(:has(*))')) {
  document.documentElement.classList.add('js-has-pseudo');
  cssHasPseudo(document, { forcePolyfill: true });
}
if (!CSS.supports('selector(:is(*))')) translateQueries();

/** What browsers do by themselves today. */
const OWN_STYLES = `<style>
  [inert], [inert] * { pointer-events: none }
  .js-focus-visible :focus:not(.focus-visible) { outline: 0 }
</style>`;

// Whatever stood behind this script is text from here on, and nobody sees it.
document.write(`${OWN_STYLES}${page}<plaintext hidden>`);
applyLegacyStyleSupport();
