import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { expect, type Page } from '@playwright/test';
import type * as AxeCore from 'axe-core';
import { readTexts } from '../tools/texts.ts';

/**
 * A page with all that opens on it, as everybody should find it: light and dark, on a desk and on a
 * phone, looked at in one visit.
 */
export interface Visit {
  at: string;
  /** Who signs in. Without it, nobody has. */
  as?: string;
  /** What to do there first. */
  first?: (page: Page) => Promise<unknown>;
  /** A text that only this page shows. */
  shows: string | RegExp;
  /** For a page that only one kind of screen has. */
  only?: 'desk' | 'phone';
  /** The buttons that open something, by name. "More > Rename" leads through a menu. */
  opens?: string[];
  /** Where requests may be refused. */
  refuses?: RegExp;
}

const SCREENS = [
  { name: 'desk', width: 1440, height: 900 },
  { name: 'phone', width: 390, height: 844 },
];
const OPEN = '.modal:not([aria-hidden="true"]), [data-popover]:not([data-state="closed"])';
const AXE = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8');

/** What is wrong, one line each. */
export async function audit(page: Page, visit: Visit): Promise<string[]> {
  const { opens = [] } = visit;
  const faults = new Set<string>();
  const answers: string[] = [];
  const pending = followRequests(page, visit, faults, answers);
  /** People and models write in whatever language they like. */
  const isData = (text: string) => answers.some((answer) => answer.includes(text));

  async function settle() {
    await expect(async () => {
      expect([...pending]).toEqual([]);
      expect(await page.evaluate(findUnrest)).toBe('');
    }).toPass({ intervals: [20] });
  }

  async function look(place: string) {
    if (place.startsWith('phone'))
      for (const fault of await page.evaluate(findHardToTouch, OPEN))
        faults.add(`${place}: ${fault}`);
    for (const colorScheme of ['light', 'dark'] as const) {
      await page.emulateMedia({ colorScheme, reducedMotion: 'reduce' });
      await settle();
      // Only colours differ the second time.
      const rules = colorScheme === 'dark' ? ['color-contrast'] : undefined;
      for (const fault of await page.evaluate(findFaults, { open: OPEN, rules }))
        faults.add(`${place}, ${colorScheme}: ${fault}`);
    }
    await lookForTexts(place);
  }

  async function lookForTexts(place: string) {
    const { texts, lang } = await page.evaluate(findTexts, OPEN);
    for (const text of texts)
      if (isMisplaced(text, lang, isData)) faults.add(`${place}: “${text}”`);
  }

  if (visit.as) await page.request.post('/tarnis/control/sign-in', { data: { person: visit.as } });
  const screens = SCREENS.filter(({ name }) => !visit.only || name === visit.only);
  await page.setViewportSize(screens[0]);
  await page.goto(visit.at);
  await visit.first?.(page);
  await expect(page.getByText(visit.shows).filter({ visible: true }).first()).toBeVisible();
  await page.evaluate(AXE);
  // Another journey may be chatting as the same person, and its answers are told here, too.
  await page.addStyleTag({ content: 'li:has(.tn-notification-toast) { display: none }' });

  const missing = new Set(opens);
  for (const screen of screens) {
    await page.setViewportSize(screen);
    const mode = screen.width < 768 ? 'tn-mobile-mode' : 'tn-desktop-mode';
    await expect(page.locator('html')).toContainClass(mode);
    await look(screen.name);
    for (const way of opens) {
      const [first, ...rest] = way.split(' > ');
      // Some ways exist on one kind of screen.
      if (!(await named(page, first).isVisible())) continue;
      missing.delete(way);
      for (const name of [first, ...rest]) await named(page, name).press('Enter');
      const place = `${screen.name}, ${way}`;
      await look(place);
      await page.keyboard.press('Escape');
      await expect(page.locator(OPEN), `${place} closes`).toHaveCount(0);
      await expect(page.locator(':focus'), `${place} gives the focus back`).toHaveCount(1);
    }
  }
  for (const way of missing) faults.add(`nobody finds “${way}”`);

  // Who chooses the other language goes on in it, on the page that is there.
  await page.evaluate(switchLanguage);
  await settle();
  await lookForTexts('in the other language');
  return [...faults];
}

const named = (page: Page, name: string) => {
  const options = { name, exact: true };
  return page
    .getByRole('button', options)
    .or(page.getByRole('menuitem', options))
    .or(page.getByRole('link', options))
    .filter({ visible: true })
    .first();
};

/** The requests on their way. What fails is a fault. */
function followRequests(page: Page, { refuses }: Visit, faults: Set<string>, answers: string[]) {
  const pending = new Set<string>();
  // Icons of other sites.
  void page.route(/^https?:\/\/(?!localhost)/, (route) => route.fulfill({ body: '' }));
  page.on('pageerror', ({ message }) => faults.add(`page error: ${message}`));
  page.on('request', (request) => pending.add(request.url()));
  page.on('requestfinished', (request) => pending.delete(request.url()));
  page.on('requestfailed', (request) => {
    pending.delete(request.url());
    const reason = request.failure()?.errorText;
    // Pages take back what they no longer need.
    if (reason !== 'net::ERR_ABORTED') faults.add(`${reason}: ${request.url()}`);
  });
  page.on('response', (response) => {
    if (response.status() >= 400 && !refuses?.test(response.url()))
      faults.add(`${response.status()}: ${response.request().method()} ${response.url()}`);
    if (response.headers()['content-type']?.includes('json'))
      response.text().then(
        (answer) => answers.push(answer),
        // The page has moved on.
        () => {},
      );
  });
  return pending;
}

const texts = [...readTexts().texts].map(([key, { zh, en }]) => ({ key, zh, en: en || key }));
const chinese = new Set(texts.map(({ zh }) => zh));
const english = new Set(texts.map(({ en }) => en));
const keys = new Set(texts.map(({ key }) => key));

/** A blank that nobody filled, a key, or a text in the other language. */
function isMisplaced(text: string, lang: string, isData: (text: string) => boolean) {
  const [own, other] = lang === 'zh-CN' ? [chinese, english] : [english, chinese];
  // Each language goes by its own name, and formulas cut sentences into pieces.
  if (own.has(text) || /^(中文|English|.)$/u.test(text)) return false;
  // The demo school writes Chinese, whatever its guests read.
  if (lang === 'en-US' && isData(JSON.stringify(text))) return false;
  const isEnglish = /^\P{Script=Han}*[a-z’']+ [a-z’']+ [a-z]\P{Script=Han}*$/iu.test(text);
  return (
    text.includes('{{') ||
    other.has(text) ||
    keys.has(text) ||
    (lang === 'zh-CN' && isEnglish && !isData(text))
  );
}

// From here on, all runs in the page.

/** Few pages have a button for it, so the client's own translator changes here. */
async function switchLanguage() {
  const root = document.documentElement;
  const other = root.lang === 'en-US' ? 'zh-CN' : 'en-US';
  const scripts = document.querySelectorAll<HTMLLinkElement>('link[rel="modulepreload"]');
  for (const { href } of scripts)
    for (const store of Object.values(await import(href)) as Record<string, unknown>[]) {
      if (typeof store?.subscribe !== 'function') continue;
      let translator: { isInitialized?: boolean; change?: (locale: string) => Promise<void> } = {};
      store.subscribe((value: object) => (translator = value ?? {}))();
      if (!translator.isInitialized || !translator.change) continue;
      await translator.change(other);
      root.lang = other;
      return;
    }
  throw new Error('Nobody translates');
}

/** What still loads or moves; nothing when the page has been still for a moment. */
function findUnrest(): string | Promise<string> {
  const loading = document.querySelectorAll('.tn-preboot, .tn-skeleton, [aria-busy="true"]');
  // The end of a list loads when somebody comes near it.
  const isSeen = (part: Element) => {
    const { left, top, width, height } = part.getBoundingClientRect();
    return part.contains(document.elementFromPoint(left + width / 2, top + height / 2));
  };
  const seen = [...loading].find(isSeen);
  if (seen) return `${seen.className} is loading`;
  return new Promise((resolve) => {
    const observer = new MutationObserver(([{ target }]) => end(target));
    const end = (changed?: Node) => {
      observer.disconnect();
      const element = changed instanceof Element ? changed : changed?.parentElement;
      resolve(element ? `${element.outerHTML.slice(0, 200)} changes` : '');
    };
    observer.observe(document, {
      subtree: true,
      childList: true,
      attributes: true,
      characterData: true,
    });
    setTimeout(end, 100);
  });
}

/** What a fingertip misses, and fields that a phone would zoom in at. */
function findHardToTouch(open: string) {
  const TARGETS =
    'a[href], button, summary, input, textarea, select, [role^="menuitem"], [role="option"]';
  // These take the height of their line.
  const IN_TEXT = '.tn-cite, :is(p, li, td) a';
  const top = [...document.querySelectorAll(open)].at(-1) ?? document.body;
  const places = [...document.querySelectorAll('*')].map(
    (element) => [element, element.scrollTop, element.scrollLeft] as const,
  );
  const faults: string[] = [];
  for (const target of top.querySelectorAll<HTMLElement>(TARGETS)) {
    const isSeen = target.checkVisibility({ opacityProperty: true, visibilityProperty: true });
    if (!isSeen || target.matches(`:disabled, ${IN_TEXT}`)) continue;
    target.scrollIntoView({ block: 'center', inline: 'center', behavior: 'instant' });
    const { left, top, width, height } = target.getBoundingClientRect();
    const [x, y] = [left + width / 2, top + height / 2];
    // A press beside the text of a message puts the cursor there.
    const label = target.closest('label, #tn-chat-input-container') ?? target;
    const isHit = (right: number, down: number) =>
      label.contains(document.elementFromPoint(x + right, y + down));
    if (width < 2 || !isHit(0, 0)) continue;
    const reach = (right: number, down: number) => {
      let length = 0;
      while (length < 44 && isHit(right * (length + 1), down * (length + 1))) length++;
      return length;
    };
    const size = [reach(-1, 0) + reach(1, 0) + 1, reach(0, -1) + reach(0, 1) + 1];
    const name = `${target.tagName} “${target.ariaLabel ?? target.textContent.trim()}” ${target.className}`;
    // The edge of a field is not the field's.
    if (Math.min(...size) < 42) faults.push(`touched on ${size.join(' × ')} px: ${name}`);
    if (
      target.matches(
        'textarea, select, input:not([type="checkbox"], [type="radio"], [type="range"])',
      ) &&
      parseFloat(getComputedStyle(target).fontSize) < 16
    )
      faults.push(`its text is below 16 px: ${name}`);
  }
  for (const [element, top, left] of places)
    if (element.scrollTop !== top || element.scrollLeft !== left)
      element.scrollTo({ top, left, behavior: 'instant' });
  return faults;
}

async function findFaults({ open, rules }: { open: string; rules?: string[] }) {
  const { axe } = window as unknown as { axe: typeof AxeCore };
  const opened = [...document.querySelectorAll(open)].at(-1);
  // Hints lie beside the page's regions, wherever they are.
  const parts = { include: [opened ?? document.documentElement], exclude: ['[role="tooltip"]'] };
  const { violations } = await axe.run(parts, {
    iframes: false,
    resultTypes: ['violations'],
    ...(rules && { runOnly: rules }),
    // Pinching is locked: the size of texts is a setting.
    rules: {
      'meta-viewport': { enabled: false },
      'label-content-name-mismatch': { enabled: true },
    },
  });
  const faults = violations.flatMap(({ id, nodes }) =>
    nodes.map(({ target, any, all, none }) => {
      const [reason] = [...any, ...all, ...none];
      return `${id}, ${target.join(' ')}: ${reason?.message}`;
    }),
  );

  const scrollers = document.querySelectorAll(
    'html, main, .modal, .modal-content, [class$="scroll"]',
  );
  for (const scroller of scrollers) {
    const isSideways = scroller.scrollWidth > scroller.clientWidth + 1;
    if (isSideways && !/hidden|clip/.test(getComputedStyle(scroller).overflowX))
      faults.push(`scrolls sideways: ${scroller.tagName} ${scroller.className}`);
  }
  return faults;
}

/** What can be read or heard on the page, or in what has opened over it. */
function findTexts(open: string) {
  const opened = [...document.querySelectorAll(open)].at(-1);
  const written = 'script, style, code, pre, kbd, svg, .tn-markdown, .tn-banner-content';
  const texts = new Set<string>([document.title]);
  const walker = document.createTreeWalker(opened ?? document.body, NodeFilter.SHOW_ALL);
  while (walker.nextNode()) {
    const node = walker.currentNode;
    const element = node instanceof Element ? node : node.parentElement;
    if (!element?.checkVisibility() || element.closest(written)) continue;
    if (node instanceof Text) texts.add(node.data.trim());
    if (node instanceof Element)
      for (const name of ['aria-label', 'placeholder', 'title', 'alt'])
        texts.add(node.getAttribute(name)?.trim() ?? '');
  }
  texts.delete('');
  return { texts: [...texts], lang: document.documentElement.lang };
}
