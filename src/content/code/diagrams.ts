import type { Config } from 'vega-lite';
import { loadOnce } from '#base/loadOnce.ts';

/** Drawings from text: diagrams and charts. Their renderers are large, and load with the first one. */

const token = (name: string) =>
  getComputedStyle(document.documentElement).getPropertyValue(name).trim();

const loadDiagrams = loadOnce(async () => (await import('mermaid')).default);

/** Colours as the renderer wants them: it computes shades, so it takes no variables. */
function diagramLook() {
  const [surface, text, line, muted] = [
    '--tn-surface',
    '--tn-text',
    '--tn-text-muted',
    '--tn-surface-muted',
  ].map(token);
  return {
    fontFamily: token('--tn-font-sans') || 'sans-serif',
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
  mermaid.initialize({
    startOnLoad: false,
    securityLevel: 'strict',
    theme: isDark ? 'dark' : 'default',
    themeVariables: diagramLook(),
  });
  if (!(await mermaid.parse(code))) return '';
  return (await mermaid.render(`mermaid-${crypto.randomUUID()}`, code)).svg;
}

const loadCharts = loadOnce(async () => {
  const [vega, { expressionInterpreter }] = await Promise.all([
    import('vega'),
    import('vega-interpreter'),
  ]);
  return { vega, expressionInterpreter };
});

function chartLook() {
  const [text, muted, line] = ['--tn-text', '--tn-text-muted', '--tn-border'].map(token);
  const series = Array.from({ length: 8 }, (_, index) => token(`--tn-series-${index + 1}`));
  const font = 'sans-serif';
  return {
    background: 'transparent',
    range: { category: series },
    view: { stroke: null },
    axisBand: { labelAngle: 0, labelOverlap: true },
    ...Object.fromEntries(
      ['bar', 'line', 'area', 'point', 'rect', 'arc'].map((mark) => [mark, { color: series[0] }]),
    ),
    axis: {
      domainColor: muted,
      gridColor: line,
      tickColor: line,
      labelColor: muted,
      titleColor: text,
      labelFont: font,
      titleFont: font,
    },
    legend: { labelColor: text, titleColor: text, labelFont: font, titleFont: font },
    title: { color: text, subtitleColor: muted, font },
    style: { 'guide-label': { fill: muted }, 'group-title': { fill: text } },
  };
}

export async function renderChartSvg(specification: string): Promise<string> {
  const { vega, expressionInterpreter } = await loadCharts();
  let chart = JSON.parse(specification);
  if (String(chart.$schema ?? '').includes('vega-lite')) {
    const { compile } = await import('vega-lite');
    chart = compile(chart, { config: chartLook() as Config }).spec;
  }
  const runtime = vega.parse(chart, chartLook(), { ast: true });
  // Charts may show what the web shows to everyone, and nothing that the reader's session opens: they could
  // pass it on in the address of a picture.
  const loader = vega.loader({ http: { credentials: 'omit' } });
  const view = new vega.View(runtime, { renderer: 'none', loader, expr: expressionInterpreter });
  try {
    return await view.toSVG();
  } finally {
    view.finalize();
  }
}
