import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { createContext, runInContext } from 'node:vm';
import { expect, test, vi } from 'vitest';

const script = readFileSync(join(import.meta.dirname, 'tooOld.js'), 'utf8');

/** An old page whose client doesn't load; the service answers one status after the other, then the last again. */
function openPage(...statuses: number[]) {
  const reload = vi.fn();
  const texts: string[] = [];
  let tell: (event: object) => void = () => {};
  const element = () => ({
    style: {},
    setAttribute() {},
    appendChild: (child: object) => child,
    parentNode: { removeChild: () => texts.splice(0) },
    set textContent(text: string) {
      texts.push(text);
    },
  });
  class XMLHttpRequest {
    status = 0;
    onloadend() {}
    open() {}
    send() {
      this.status = statuses.length > 1 ? statuses.shift()! : statuses[0];
      this.onloadend();
    }
  }
  const window = {
    addEventListener: (name: string, listener: typeof tell) =>
      name === 'error' && (tell = listener),
  };
  const document = { createElement: element, documentElement: { appendChild() {} } };
  const context = { window, document, XMLHttpRequest, setTimeout, location: { reload } };
  runInContext(script, createContext(context));
  tell({ target: { src: '/_tarnis/former/page.js' } });
  return { reload, says: () => texts.join() };
}

test('only a client that is not built yet is waited for, and not for ever', () => {
  vi.useFakeTimers();
  const built = openPage(404, 404, 200);
  expect(built.says()).toContain('getting ready');
  vi.advanceTimersByTime(30_000);
  expect(built.reload).toHaveBeenCalledOnce();

  // Without a network, with a file that is there and doesn't run, and where nothing is ever built.
  for (const status of [0, 200, 404]) {
    const page = openPage(status);
    vi.advanceTimersByTime(600_000);
    expect(page.says()).toContain('Try again');
    expect(page.reload).not.toHaveBeenCalled();
  }
  vi.useRealTimers();
});
