/*
 * Measures how long a first visit takes on a slowed phone until one can type, and how much code is
 * asked for until then. A bare page from a service of its own gives the measure for the time. Each
 * place is visited RUNS times, right after the bare page, and yields three figures: the median of
 * the time ratios, then the medians of files and of kB over what the place allows.
 */
import type { Browser } from 'playwright-core';
import { createChat } from '../../service/answers/chats.ts';
import { createService } from '../../service/app.ts';
import type { Platform } from '../../service/platform.ts';
import { buildBarePage } from './bare.ts';
import { startClient } from './client.ts';
import { median, type Figure } from './figure.ts';
import { openPhone, requestsOf, slowDown } from './phone.ts';

const RUNS = 9;

interface Place {
  name: string;
  path: string;
  token?: string;
  /** As many times as long as the bare page may it take. */
  limit: number;
  /** As many files of code, and kB of them as they travel, may it ask for until one can type. */
  files: number;
  size: number;
}

const CODE = ['document', 'script', 'stylesheet'];

/** Opens a page as on a first visit; gives the milliseconds until one can type, and the files and kB of code for it. */
async function firstVisit(browser: Browser, address: string, { token }: Partial<Place> = {}) {
  const page = await openPhone(browser, token);
  try {
    await slowDown(page);
    const files = requestsOf(page, CODE);
    // Goes on as soon as the answer begins to arrive, so that the search for a field starts while
    // the page still loads.
    await page.goto(address, { waitUntil: 'commit' });
    await page.waitForFunction(focusField, undefined, { timeout: 60_000 });
    // A copy, so that files asked for after the field took the focus don't count.
    const filesUntilThen = new Map(files);
    await page.keyboard.press('1');
    // Asked again until the field holds just the 1, as false keeps it waiting. performance.now()
    // counts from the start of the navigation, so the time covers loading as well as typing.
    const typed = await page.waitForFunction(() => {
      const field = document.activeElement;
      const text = field && 'value' in field ? field.value : field?.textContent;
      return String(text).trim() === '1' && performance.now();
    });
    let size = 0;
    for (const request of filesUntilThen.values()) {
      await request.response();
      size += (await request.sizes()).responseBodySize / 1000;
    }
    return { time: Number(await typed.jsonValue()), files: filesUntilThen.size, size };
  } finally {
    await page.context().close();
  }
}

/**
 * Runs inside the page, so it can use nothing else from this module. It is called again until a
 * visible field really holds the focus; hidden fields are passed over, and without a field the
 * result is false.
 */
function focusField() {
  const fields = document.querySelectorAll<HTMLElement>('input, textarea, [contenteditable=true]');
  const field = [...fields].find((field) => field.checkVisibility({ visibilityProperty: true }));
  field?.focus();
  return Boolean(field) && document.activeElement === field;
}

/**
 * The two messages point at each other through parentId and childrenIds, and currentId names the
 * answer, where the thread ends.
 */
function storeFormula(platform: Platform, owner: string) {
  const question = { id: '1', parentId: null, childrenIds: ['2'], role: 'user' };
  const answer = { id: '2', parentId: '1', childrenIds: [], role: 'assistant', done: true };
  const messages = {
    1: { ...question, content: '怎么解 $x^2 = 9$？' },
    2: { ...answer, content: `两边同时开方：\n\n$$x = \\pm\\sqrt{9} = \\pm 3$$` },
  };
  const history = { messages, currentId: '2' };
  const { id } = createChat(platform, owner, { title: '开方', history });
  return `/dialogue/${id}`;
}

export async function* startFigures(browser: Browser): AsyncGenerator<Figure> {
  const bare = await createService({ client: await buildBarePage() });
  const bareAddress = await bare.listen();
  const { address, platform, close } = await startClient({ control: true });
  const newcomer = await fetch(`${address}/tarnis/control/newcomer`, { method: 'POST' });
  const { account, session_ticket: token } = await newcomer.json();
  const path = storeFormula(platform, account.id);
  const places: Place[] = [
    { name: 'the sign-in page', path: '/access', limit: 2.3, files: 12, size: 120 },
    { name: 'the start page', path: '/', token, limit: 3, files: 22, size: 240 },
    { name: 'a chat with a formula', path, token, limit: 3.5, files: 25, size: 305 },
  ];
  try {
    for (const place of places) {
      const visits: Awaited<ReturnType<typeof firstVisit>>[] = [];
      const ratios: number[] = [];
      for (let run = 0; run < RUNS; run++) {
        // Side by side in time, both are disturbed alike.
        const bare = await firstVisit(browser, bareAddress);
        const visit = await firstVisit(browser, address + place.path, place);
        visits.push(visit);
        // Each visit is divided by its own neighbour before the median is taken: 900 ms beside 300
        // ms give 3.
        ratios.push(visit.time / bare.time);
      }
      const { name, limit } = place;
      yield { name: `ready to type on ${name} beside a bare page`, ratio: median(ratios), limit };
      const files = median(visits.map((visit) => visit.files));
      const size = median(visits.map((visit) => visit.size));
      // 24 files where 22 are allowed give 1.09, which is above the limit of 1.
      yield {
        name: `${files} files of code for that beside ${place.files}`,
        ratio: files / place.files,
        limit: 1,
      };
      yield {
        name: `${size.toFixed(0)} kB of code for that beside ${place.size}`,
        ratio: size / place.size,
        limit: 1,
      };
    }
  } finally {
    await bare.close();
    await close();
  }
}
