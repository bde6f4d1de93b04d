import type { KatexOptions } from 'katex';
import { BoundedMap } from '#base/boundedMap.ts';
import { loadOnce } from '#base/loadOnce.ts';
import { escapeHtml } from '#content/htmlText.ts';

export const mathRenderOptions: KatexOptions = {
  throwOnError: false,
  strict: false,
  output: 'html',
  maxSize: 20,
  maxExpand: 200,
};

type RenderToString = (tex: string, options?: KatexOptions) => string;
let renderToString: RenderToString | undefined;

/** The TeX renderer with its notation for chemistry and its fonts; loaded with the first formula. */
export const loadMathRenderer = loadOnce(async () => {
  const [{ default: katex }] = await Promise.all([
    import('katex'),
    import('katex/contrib/mhchem'),
    import('#content/math/math.css'),
  ]);
  renderToString = katex.renderToString;
});

export const isMathRendererLoaded = () => renderToString !== undefined;

/** HTML by formula, so that a formula which is shown again costs nothing. */
const rendered = new BoundedMap<string, string>(600);

export const mathKey = (tex: string, displayMode: boolean) =>
  (displayMode ? 'block:' : 'inline:') + tex;

export const cachedMathHtml = (tex: string, displayMode: boolean) =>
  rendered.get(mathKey(tex, displayMode)) ?? '';

/** A formula of many pages would keep the reader waiting for seconds. */
const LONGEST = 16_000;

/** The HTML of a formula; its source while the renderer is not there, or cannot read it at all. */
export function renderMathHtml(tex: string, displayMode: boolean): string {
  const cached = cachedMathHtml(tex, displayMode);
  if (cached || !tex || tex.length > LONGEST || !renderToString) return cached || escapeHtml(tex);
  try {
    const html = renderToString(tex, { ...mathRenderOptions, displayMode });
    rendered.set(mathKey(tex, displayMode), html);
    return html;
  } catch {
    return escapeHtml(tex);
  }
}
