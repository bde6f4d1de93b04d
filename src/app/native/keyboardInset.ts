export interface KeyboardInsetMetrics {
  /** The keyboard height that the shell reported. */
  pluginHeight: number;
  layoutHeight: number;
  visualViewportHeight: number;
  visualViewportOffsetTop: number;
  /** The shell may shrink the body by setting its inline height. */
  bodyStyleHeight: number;
  composerOverflow: number;
}

/** Smaller losses are browser bars that come and go. */
const SMALLEST_KEYBOARD = 80;

const finite = (value: number) => (Number.isFinite(value) ? value : 0);
const positive = (value: number) => Math.max(0, finite(value));

/** How much of the page the on-screen keyboard hides, in whole pixels; 0 without a keyboard. */
export function computeKeyboardInset(metrics: KeyboardInsetMetrics): number {
  const plugin = positive(metrics.pluginHeight);
  const layout = positive(metrics.layoutHeight);
  const body = positive(metrics.bodyStyleHeight);
  const viewportLoss = Math.round(
    positive(
      layout - finite(metrics.visualViewportHeight) - positive(metrics.visualViewportOffsetTop),
    ),
  );
  const bodyLoss = body ? Math.round(positive(layout - body)) : 0;
  const losses = [viewportLoss, bodyLoss].filter((loss) => loss >= SMALLEST_KEYBOARD);
  if (!plugin && losses.length === 0) return 0;
  return Math.round(Math.max(plugin, ...losses) + Math.round(positive(metrics.composerOverflow)));
}

const inlineBodyHeight = () => finite(Number.parseFloat(document.body.style.height));

export function readKeyboardViewportMetrics(
  pluginHeight: number,
  composerOverflow = 0,
): KeyboardInsetMetrics {
  const layoutHeight = Math.max(
    window.innerHeight || 0,
    document.documentElement.clientHeight || 0,
  );
  return {
    pluginHeight,
    layoutHeight,
    visualViewportHeight: window.visualViewport?.height ?? layoutHeight,
    visualViewportOffsetTop: window.visualViewport?.offsetTop ?? 0,
    bodyStyleHeight: inlineBodyHeight(),
    composerOverflow,
  };
}

/** How far the lowest visible composer reaches below the visible area; negative when above it. */
export function measureComposerOverflow(): number {
  const viewport = window.visualViewport;
  const viewportBottom = viewport ? viewport.offsetTop + viewport.height : window.innerHeight || 0;
  const bodyHeight = inlineBodyHeight();
  const visibleBottom = bodyHeight > 0 ? Math.min(viewportBottom, bodyHeight) : viewportBottom;
  const bottoms = [...document.querySelectorAll('[id="message-input-container"]')]
    .map((composer) => composer.getBoundingClientRect())
    .filter((box) => box.width > 0 && box.height > 0)
    .map((box) => box.bottom);
  const lowest = Math.max(0, ...bottoms);
  return lowest ? Math.round(lowest - visibleBottom) : 0;
}
