import { writeNativeClipboardText } from '#app/native/bridge.ts';
import { popoverHome } from '#components/common/overlayPopovers.ts';
import { renderSafeMarkdown } from '#components/common/sanitize.ts';

/** What a pasted answer looks like elsewhere, where our stylesheet is unknown. */
const PASTED_LOOK = `
pre { background: #f6f8fa; border-radius: 6px; padding: 16px; overflow: auto; }
code { font-family: 'SFMono-Regular', Consolas, 'Liberation Mono', Menlo, monospace; font-size: 14px; }
.hljs-keyword, .hljs-operator { color: #d73a49; }
.hljs-string { color: #032f62; }
.hljs-comment { color: #6a737d; }
.hljs-function, .hljs-class, .hljs-title { color: #6f42c1; }
.hljs-number, .hljs-built_in { color: #005cc5; }
.hljs-params { color: #24292e; }
blockquote { border: 1px solid #dfe2e5; border-radius: 8px; padding: 12px 16px; background: #f6f8fa; color: #6a737d; margin-left: 0; margin-right: 0; }
table { border-collapse: collapse; width: 100%; margin-bottom: 16px; }
table, th, td { border: 1px solid #dfe2e5; }
th, td { padding: 8px 12px; }
th { background: #f6f8fa; }
`;

/**
 * Copies a text and tells whether it worked. With `formatted` other programs also get it as HTML:
 * the given one, else the text rendered as markdown.
 */
export async function copyToClipboard(
  text: string,
  html?: string | null,
  formatted = false,
): Promise<boolean> {
  return (formatted && (await copyFormatted(text, html))) || copyPlain(text);
}

/** The same for a text that is still on its way. What keeps it from coming is thrown. */
export async function copyWhenReady(text: Promise<string>): Promise<boolean> {
  const blob = text.then((ready) => new Blob([ready], { type: 'text/plain' }));
  try {
    // The item takes the promise: a browser may refuse a write that comes long after the press.
    await navigator.clipboard.write([new ClipboardItem({ 'text/plain': blob })]);
    return true;
  } catch {
    return copyPlain(await text);
  }
}

async function copyFormatted(text: string, html?: string | null) {
  const rendered = html
    ? Promise.resolve(html)
    : renderSafeMarkdown(text).then((body) => `<div><style>${PASTED_LOOK}</style>${body}</div>`);
  try {
    // The item takes the promise: a browser may refuse a write that comes long after the press.
    const item = new ClipboardItem({
      'text/html': rendered.then((body) => new Blob([body], { type: 'text/html' })),
      'text/plain': new Blob([text], { type: 'text/plain' }),
    });
    await navigator.clipboard.write([item]);
    return true;
  } catch {
    return false;
  }
}

async function copyPlain(text: string) {
  if (await writeNativeClipboardText(text)) return true;
  if (!navigator.clipboard) return copyBySelection(text);
  try {
    await navigator.clipboard.writeText(text);
    return true;
  } catch {
    return false;
  }
}

/** Pages without a secure origin have no clipboard of their own. */
function copyBySelection(text: string) {
  const focused = document.activeElement;
  const area = document.createElement('textarea');
  area.value = text;
  Object.assign(area.style, { position: 'fixed', top: '0', left: '0' });
  // Outside an open dialog it could not take the focus.
  popoverHome(focused).append(area);
  area.select();
  try {
    return document.execCommand('copy');
  } catch {
    return false;
  } finally {
    area.remove();
    if (focused instanceof HTMLElement) focused.focus({ preventScroll: true });
  }
}
