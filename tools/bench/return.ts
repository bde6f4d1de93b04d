import type { Browser, Page } from 'playwright-core';
import { createService } from '../../service/app.ts';
import { buildBarePage } from './bare.ts';
import { startClient } from './client.ts';
import { median, type Figure } from './figure.ts';
import { openPhone, requestsOf, slowDown } from './phone.ts';

const RUNS = 9;

interface Place {
  name: string;
  path: string;
  /** A text of its content, on the first screen. */
  shows: string;
  /** As many times as long as the bare page may it take. */
  limit: number;
  /** As many files of code may it ask for until then. */
  files: number;
}

const PLACES: Place[] = [
  { name: 'the start page', path: '/', shows: '今天想攻克什么？', limit: 2.5, files: 18 },
  {
    name: 'a classroom',
    path: '/classroom/yunshan-8-3',
    shows: '浮力单元测验',
    limit: 2.8,
    files: 25,
  },
  { name: 'the community', path: '/community', shows: 'Today I learned', limit: 2.5, files: 25 },
  { name: 'the exams', path: '/exam', shows: '浮力单元测验', limit: 2.8, files: 25 },
  { name: 'a wrongbook', path: '/wrongbook/7', shows: '辛亥革命', limit: 2.5, files: 25 },
];

/** Gives the milliseconds from the beginning of the visit until the text can be read. */
async function shown(page: Page, text = '') {
  const time = await page.waitForFunction(
    (text) => {
      if (!text) return document.querySelector('textarea') && performance.now();
      const found = document.evaluate(
        `//body//*[text()[contains(., "${text}")]]`,
        document,
        null,
        XPathResult.ORDERED_NODE_SNAPSHOT_TYPE,
      );
      for (let place = 0; place < found.snapshotLength; place++) {
        const element = found.snapshotItem(place) as Element;
        const { top, height } = element.getBoundingClientRect();
        const isSeen = element.checkVisibility({ visibilityProperty: true }) && height > 0;
        if (isSeen && top >= 0 && top < innerHeight) return performance.now();
      }
      return false;
    },
    text,
    { timeout: 60_000 },
  );
  return Number(await time.jsonValue());
}

/** Opens a page a second time, as somebody does who comes every day. */
async function secondVisit(browser: Browser, address: string, token?: string, text?: string) {
  const page = await openPhone(browser, token);
  try {
    await page.goto(address);
    await shown(page, text);
    await page.waitForLoadState('networkidle');
    // What it costs to leave a page is no part of opening one.
    await page.goto('about:blank');
    await slowDown(page);
    const code = requestsOf(page, ['document', 'script', 'stylesheet']);
    await page.goto(address, { waitUntil: 'commit' });
    return { time: await shown(page, text), files: code.size };
  } finally {
    await page.context().close();
  }
}

/** The tabs of a phone, each with a text of its page's first screen, and its limit beside the bare page. */
const TABS = [
  { name: 'the classrooms', path: '/classroom', shows: '八年级（3）班', limit: 0.8 },
  { name: 'a wrongbook', path: '/wrongbook/7', shows: '辛亥革命', limit: 0.9 },
  { name: 'the own page', path: '/mobile/me', shows: '账号与安全', limit: 0.8 },
  { name: 'the start page', path: '/', shows: '今天想攻克什么？', limit: 0.8 },
];

/** Gives the milliseconds from a tap on each tab until its page can be read, when its code is there. */
async function changesOfTab(browser: Browser, address: string, token: string) {
  const page = await openPhone(browser, token);
  async function change({ path, shows }: (typeof TABS)[number]) {
    const tab = page.locator(`.tn-mobile-tabbar a[href="${path}"]`);
    const begin = await tab.evaluate((tab: HTMLElement) => {
      tab.click();
      return performance.now();
    });
    const time = (await shown(page, shows)) - begin;
    // What the page refreshes meanwhile is another matter.
    await page.waitForTimeout(800);
    return time;
  }
  try {
    await page.goto(address);
    await shown(page, PLACES[0].shows);
    for (const tab of TABS) await change(tab);
    await slowDown(page);
    const times: number[] = [];
    for (const tab of TABS) times.push(await change(tab));
    return times;
  } finally {
    await page.context().close();
  }
}

export async function* returnFigures(browser: Browser): AsyncGenerator<Figure> {
  const bare = await createService({ client: await buildBarePage() });
  const bareAddress = await bare.listen();
  const { address, close } = await startClient({ control: true });
  const signIn = await fetch(`${address}/tarnis/control/sign-in`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ person: 'student@tarnis.local' }),
  });
  const { session_ticket: token } = await signIn.json();
  try {
    for (const { name, path, shows, limit, files: most } of PLACES) {
      const ratios: number[] = [];
      const files: number[] = [];
      for (let run = 0; run < RUNS; run++) {
        // Side by side in time, both are disturbed alike.
        const bare = await secondVisit(browser, bareAddress);
        const visit = await secondVisit(browser, address + path, token, shows);
        ratios.push(visit.time / bare.time);
        files.push(visit.files);
      }
      yield { name: `${name}, opened again, beside a bare page`, ratio: median(ratios), limit };
      const count = median(files);
      yield {
        name: `${count} files of code for that beside ${most}`,
        ratio: count / most,
        limit: 1,
      };
    }
    const changes: number[][] = TABS.map(() => []);
    for (let run = 0; run < RUNS; run++) {
      const bare = await secondVisit(browser, bareAddress);
      const times = await changesOfTab(browser, address, token);
      for (const [place, time] of times.entries()) changes[place].push(time / bare.time);
    }
    for (const [place, { name, limit }] of TABS.entries())
      yield {
        name: `from another tab to ${name}, beside opening a bare page`,
        ratio: median(changes[place]),
        limit,
      };
  } finally {
    await bare.close();
    await close();
  }
}
