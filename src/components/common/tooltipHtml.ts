import { sanitizeHtml } from '#components/common/sanitize.ts';

const FORBIDDEN = ['iframe', 'object', 'embed', 'script', 'style', 'svg', 'math'];

const LENGTH =
  /^(height|width|min-width|top|bottom|vertical-align|(margin|padding)-(left|right)|border-(top|bottom)-width)\s*:\s*-?(\d+(\.\d+)?|\.\d+)(em|ex|px|%)?$/i;

/** Of a style only plain lengths remain, which formulas need to stand in their places. */
export function keepLengths(style: string): string {
  return style
    .split(';')
    .map((declaration) => declaration.trim())
    .filter((declaration) => LENGTH.test(declaration))
    .join('; ');
}

/** Markup for a tooltip. Outside formulas it takes its look from the tooltip alone. */
export async function sanitizeTooltipHtml(html: string): Promise<string> {
  const clean = await sanitizeHtml(html, FORBIDDEN);
  if (!clean.includes('style=')) return clean;
  const template = document.createElement('template');
  // oxlint-disable-next-line safety/raw-html -- sanitised above
  template.innerHTML = clean;
  for (const element of template.content.querySelectorAll('[style]')) {
    const isFormula = element.closest('.katex, .katex-display');
    const style = isFormula ? keepLengths(element.getAttribute('style')!) : '';
    if (style) element.setAttribute('style', style);
    else element.removeAttribute('style');
  }
  return template.innerHTML;
}
