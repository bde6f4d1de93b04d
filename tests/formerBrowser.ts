/*
 * Starts an old Chromium and steers its page by JSON messages over a WebSocket. Commands go
 * through send, which pairs each with its reply by number, while #hear sorts what comes in into
 * replies, finished responses and page errors. The page is read through evaluate; clicks and Enter
 * are sent as input events of the browser, so a covered button can't be pressed. start has to end
 * before other commands are sent, and stop kills the process and removes its profile folder.
 */
import { spawn, type ChildProcess } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect } from '@playwright/test';
import { installFormerBrowser, type Version } from '../tools/formerBrowsers.ts';

/** Finds what is on the page, in the words of 2018. */
const FIND = `(function (selector, name) {
  return [].filter.call(document.querySelectorAll(selector), function (one) {
    return one.offsetWidth && (one.innerText + ' ' + one.getAttribute('aria-label')).indexOf(name) >= 0;
  });
})`;

/** What such a browser tells: the few fields that are read here. */
interface RemoteObject {
  value?: unknown;
  description?: string;
}
/**
 * One shape for several commands: evaluate reads result and exceptionDetails, answerTo reads body,
 * picture reads data. A reply holds just the fields of its own command.
 */
interface Result {
  result: RemoteObject;
  exceptionDetails?: object;
  body: string;
  data: string;
}
interface Answer {
  result?: Result;
  error?: { message: string };
}
interface Message extends Answer {
  id?: number;
  method?: string;
  params?: {
    type?: string;
    args?: RemoteObject[];
    requestId?: string;
    response?: { url: string };
    exceptionDetails?: { text: string; exception?: RemoteObject };
  };
}

/** A Chromium of former years with one page. Today's drivers refuse it, so it is steered over the plain protocol. */
export class FormerBrowser {
  /** What went wrong in the page. */
  errors: string[] = [];
  #home = mkdtempSync(join(tmpdir(), 'former-'));
  #version: Version;
  #process?: ChildProcess;
  #wire!: WebSocket;
  #asked = new Map<string, string>();
  /**
   * Addresses with the id of their last finished request: a later answer from the same address
   * replaces the earlier one.
   */
  #responses = new Map<string, string>();
  /**
   * The index of a function here is the id of its command, so nothing may be taken out or moved.
   */
  #answers: ((answer: Answer) => void)[] = [];

  constructor(version: Version) {
    this.#version = version;
  }

  async start() {
    const browser = spawn(
      await installFormerBrowser(this.#version),
      [
        '--headless',
        '--no-sandbox',
        '--disable-gpu',
        '--disable-dev-shm-usage',
        '--single-process',
        '--no-zygote',
        '--lang=zh-CN',
        '--remote-debugging-port=0',
        `--user-data-dir=${this.#home}`,
        'about:blank',
      ],
      { stdio: ['ignore', 'ignore', 'pipe'] },
    );
    this.#process = browser;
    // With port 0 the browser takes a free port and tells it on stderr. What it says is gathered,
    // as a line may come in pieces and the error quotes it. Once the port is found, a later exit
    // changes nothing, because the promise is settled.
    const port = await new Promise<string>((done, fail) => {
      let said = '';
      browser.once('exit', () => fail(new Error(`The browser did not start: ${said}`)));
      browser.stderr.on('data', (piece) => {
        said += piece;
        const found = /DevTools listening on ws:\/\/[^:]+:(\d+)/.exec(said);
        if (found) done(found[1]);
      });
    });
    const pages = await fetch(`http://127.0.0.1:${port}/json/list`).then((answer) => answer.json());
    const { webSocketDebuggerUrl } = pages.find(({ type }: { type: string }) => type === 'page');
    this.#wire = new WebSocket(webSocketDebuggerUrl);
    await new Promise((done) => (this.#wire.onopen = done));
    this.#wire.onmessage = ({ data }) => this.#hear(JSON.parse(data));
    // Without this, a command in flight would wait for ever when the browser dies. Promises that
    // are already settled ignore the second call.
    this.#wire.onclose = () => {
      for (const answer of this.#answers) answer({ error: { message: 'The browser has ended.' } });
    };
    // Events of a domain come only once it is enabled. This must precede the first address opened,
    // or early errors and responses would be missed.
    await this.send('Runtime.enable');
    await this.send('Page.enable');
    await this.send('Network.enable');
    // Somebody who reads Chinese and has been shown around.
    await this.send('Page.addScriptToEvaluateOnNewDocument', {
      source: `localStorage.setItem('tn.locale', 'zh-CN'); localStorage.setItem('tarnis.tour.done', '1');`,
    });
    await this.send('Emulation.setDeviceMetricsOverride', {
      width: 412,
      height: 800,
      deviceScaleFactor: 1,
      mobile: false,
    });
  }

  #hear({ id, method, params = {}, ...answer }: Message) {
    // Replies carry an id, events don't. The first id is 0, so a plain truth test would lose its
    // reply.
    if (id !== undefined) this.#answers[id](answer);
    const { response, requestId, exceptionDetails } = params;
    if (response?.url && requestId) this.#asked.set(requestId, response.url);
    // Before that its text isn't there.
    const url = method === 'Network.loadingFinished' && this.#asked.get(requestId!);
    if (url) this.#responses.set(url, requestId!);
    const said = method === 'Runtime.consoleAPICalled' && params.type === 'error' && params.args;
    // An error object is told by its description, a plain string by its value.
    for (const { description, value } of said || []) this.errors.push(description ?? String(value));
    if (method === 'Runtime.exceptionThrown' && exceptionDetails)
      this.errors.push(exceptionDetails.exception?.description ?? exceptionDetails.text);
  }

  async send(method: string, params = {}) {
    const { result, error } = await new Promise<Answer>((done) => {
      // push gives the new length, so the first function stands at index 0 and its command gets id
      // 0.
      const id = this.#answers.push(done) - 1;
      this.#wire.send(JSON.stringify({ id, method, params }));
    });
    if (error) throw new Error(`${method}: ${error.message}`);
    return result!;
  }

  async evaluate<Value>(expression: string): Promise<Value> {
    const evaluation = { expression, returnByValue: true, awaitPromise: true };
    const { result, exceptionDetails } = await this.send('Runtime.evaluate', evaluation).catch(
      (error) => {
        // The page was just being left: the next one answers.
        if (!/context|navigated/i.test(error)) throw error;
        return this.send('Runtime.evaluate', evaluation);
      },
    );
    // An error thrown in the page comes as an ordinary reply, with the error itself in result.
    if (exceptionDetails) throw new Error(result.description);
    return result.value as Value;
  }

  /** What the service has answered last at an address that ends so. */
  async answerTo(end: string) {
    // Looks through finished responses, including those from before the call.
    const find = () => [...this.#responses].find(([url]) => url.endsWith(end))?.[1];
    await expect.poll(find).toBeDefined();
    const requestId = find();
    return JSON.parse((await this.send('Network.getResponseBody', { requestId })).body);
  }

  async open(address: string) {
    await this.send('Page.navigate', { url: address });
  }

  /** Waits until the page shows a text. */
  async sees(text: string) {
    await expect
      .poll(() => this.evaluate<string>('(document.documentElement || {}).innerText || ""'))
      .toContain(text);
  }

  /** How many such elements there are, by selector and the text or name they have. */
  count(selector: string, name = '') {
    return this.evaluate<number>(
      `${FIND}(${JSON.stringify(selector)}, ${JSON.stringify(name)}).length`,
    );
  }

  /** Touches what a finger would hit there: an element by its selector, or by the text or name it has. */
  async click(selector: string, name = '') {
    // Gives the centre of the element, or a text that says why it can't be hit. The listener runs
    // in the capture phase, so a child that stops the event doesn't hide the click.
    const find = `(function (one) {
      if (!one) return 'not there';
      one.scrollIntoView({ block: 'center' });
      var box = one.getBoundingClientRect();
      var x = box.left + box.width / 2, y = box.top + box.height / 2;
      var hit = document.elementFromPoint(x, y);
      if (!one.contains(hit)) return 'covered by ' + (hit && hit.outerHTML.slice(0, 200));
      window.isHit = false;
      one.addEventListener('click', function () { window.isHit = true; }, true);
      return { x: x, y: y };
    })(${FIND}(${JSON.stringify(selector)}, ${JSON.stringify(name)})[0])`;
    // Keeps the last finding between polls. The first round compares undefined with, say, x 206
    // and y 400 and gives 'moves'; the second finds the same place and returns it. A text such as
    // 'not there' has no x, so polling goes on.
    let place: unknown;
    // What moves can't be hit.
    await expect
      .poll(async () => {
        const before = JSON.stringify(place);
        place = await this.evaluate(find);
        return before === JSON.stringify(place) ? place : 'moves';
      })
      .toHaveProperty('x');
    for (const type of ['mousePressed', 'mouseReleased'])
      await this.send('Input.dispatchMouseEvent', {
        type,
        ...(place as object),
        button: 'left',
        clickCount: 1,
      });
    // It can still have moved away under the finger.
    if (await this.evaluate('window.isHit === false')) await this.click(selector, name);
  }

  /** Writes into a field. */
  async write(selector: string, text: string) {
    // Click and check are repeated together, because the text below goes to whatever has the
    // focus.
    await expect(async () => {
      await this.click(selector);
      const hasFocus = `document.activeElement.matches(${JSON.stringify(selector)})`;
      expect(await this.evaluate(hasFocus)).toBe(true);
    }).toPass();
    // insertText fires input events as typing does, which setting the value alone would not. It
    // serves textareas and editable elements alike.
    await this.evaluate(`document.execCommand('insertText', false, ${JSON.stringify(text)})`);
  }

  async enter() {
    const key = { key: 'Enter', code: 'Enter', windowsVirtualKeyCode: 13, text: '\r' };
    await this.send('Input.dispatchKeyEvent', { type: 'keyDown', ...key });
    await this.send('Input.dispatchKeyEvent', { type: 'keyUp', ...key });
  }

  async picture() {
    return Buffer.from((await this.send('Page.captureScreenshot')).data, 'base64');
  }

  stop() {
    // Either may be unset if start failed early.
    this.#wire?.close();
    this.#process?.kill('SIGKILL');
    // The killed process may need a moment to let go of its files, hence the retries.
    rmSync(this.#home, { recursive: true, force: true, maxRetries: 5 });
  }
}
