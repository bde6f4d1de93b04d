/*
 * Turns diagram source into SVG text with mermaid, which is imported only when a diagram is
 * rendered. Colours and the dark class are read from the page at each call, so a finished drawing
 * keeps the look of that moment.
 */
import { loadOnce } from '#base/loadOnce.ts';
import { themeToken } from '#content/code/themeToken.ts';

const loadDiagrams = loadOnce(async () => (await import('mermaid')).default);

function diagramLook() {
  // Tokens are matched to names by position, so both lists must keep the same order.
  const [surface, text, line, muted] = [
    '--tn-surface',
    '--tn-text',
    '--tn-text-muted',
    '--tn-surface-muted',
  ].map(themeToken);
  return {
    fontFamily: themeToken('--tn-font-sans') || 'sans-serif',
    fontSize: '14px',
    primaryColor: muted,
    primaryTextColor: text,
    primaryBorderColor: line,
    secondaryColor: surface,
    tertiaryColor: surface,
    lineColor: line,
    textColor: text,
    mainBkg: muted,
    nodeBorder: line,
    clusterBkg: surface,
    clusterBorder: line,
    edgeLabelBackground: surface,
    strokeWidth: '1px',
    dropShadow: 'none',
  };
}

export async function renderDiagramSvg(code: string): Promise<string> {
  const mermaid = await loadDiagrams();
  const isDark = document.documentElement.classList.contains('dark');
  // Repeated before each render, because mermaid's configuration is global and the theme may have
  // changed.
  mermaid.initialize({
    startOnLoad: false,
    securityLevel: 'strict',
    theme: isDark ? 'dark' : 'default',
    themeVariables: diagramLook(),
  });
  if (!(await mermaid.parse(code))) return '';
  // The id scopes the styles inside the SVG, so it must be unique; the prefix keeps it from
  // starting with a digit, which a CSS id selector does not accept.
  return (await mermaid.render(`mermaid-${crypto.randomUUID()}`, code)).svg;
}
