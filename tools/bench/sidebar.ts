/*
 * Compares the browser's work for someone with 3,000 chats with that for someone with 60, on two
 * pages of one running client. On each page the sidebar is first scrolled until the oldest chat
 * shows; then the column is opened again and again, and last the chats are searched. Most figures
 * are ratios between the two pages, so the speed of the machine weighs on both sides; only the
 * key's figure is held against the length of a frame.
 */
import type { Browser, Page } from 'playwright-core';
import { createChat } from '../../service/answers/chats.ts';
import type { Platform } from '../../service/platform.ts';
import { startClient } from './client.ts';
import type { Figure } from './figure.ts';
import { workOf, workPerPicture } from './mainThread.ts';

const DAY = 86_400;

/** Someone with so many chats, three a day, on a page of their own. */
async function enter(browser: Browser, address: string, platform: Platform, count: number) {
  const page = await browser.newPage({
    baseURL: address,
    locale: 'zh-CN',
    viewport: { width: 1280, height: 900 },
  });
  // Nobody is shown around here.
  await page.addInitScript(() => localStorage.setItem('tarnis.tour.done', '1'));
  const newcomer = await page.request.post('/tarnis/control/newcomer');
  const { account } = await newcomer.json();
  const now = Date.now() / 1000;
  // Times are in seconds and fall as the number rises: chat 3 is a day old, chat 2999 almost 1,000
  // days. So the highest number is the oldest chat, the one that readToTheEnd looks for.
  for (let place = 0; place < count; place++)
    createChat(
      platform,
      account.id,
      { title: `第 ${place} 段对话` },
      { updated_at: now - (place * DAY) / 3 },
    );
  await page.goto('/');
  await page.getByRole('textbox').waitFor();
  return page;
}

const toggle = (page: Page) => page.locator('#tn-toolbar-sidebar-toggle').click();

async function readToTheEnd(page: Page, count: number) {
  const last = page.getByText(`第 ${count - 1} 段对话`, { exact: true });
  // Each pass jumps to the present bottom and gives the list 50 ms to grow, until the oldest chat
  // is in the document.
  while (!(await last.count()))
    await page.locator('#tn-sidebar').evaluate(async (column) => {
      column.scrollTop = column.scrollHeight;
      await new Promise((resolve) => setTimeout(resolve, 50));
    });
  await page.locator('#tn-sidebar').evaluate((column) => (column.scrollTop = 0));
}

/** The work of opening the column, with all that it moves: of many times the least disturbed one. */
async function openingWork(page: Page, isStale: boolean) {
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable');
  let least = Infinity;
  for (let run = 0; run < 9; run++) {
    // After a minute the lists are brought up to date.
    await page.evaluate(
      (later) => {
        // This stops the clock, and the next run reads the stopped one: when stale, the runs stand
        // 1, 2, up to 9 minutes past the first reading; otherwise 0 is added and time stands
        // still.
        const now = Date.now() + later;
        Date.now = () => now;
      },
      Number(isStale) * 60_000,
    );
    const work = await workOf(session, async () => {
      await toggle(page);
      await page.waitForTimeout(500);
    });
    least = Math.min(least, work);
    // Closing isn't measured, but must be over before the next run opens the column.
    await toggle(page);
    await page.waitForTimeout(500);
  }
  return least;
}

/** The work of a search that finds a page of chats, and that of a single key typed into its field. */
async function searchingWork(browser: Browser, page: Page) {
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable');
  const answer = () => page.waitForResponse(/conversations\/search/);
  const least = { answer: Infinity, key: Infinity };
  await page.keyboard.press('Control+k');
  const field = page.getByRole('dialog').getByRole('combobox');
  for (let run = 0; run < 7; run++) {
    await field.fill('');
    // Waiting begins before the keys are pressed, as an answer that came sooner would be missed.
    const none = answer();
    const pictures = await workPerPicture(browser, page, async () => {
      for (const key of 'xyz') {
        await page.keyboard.press(key);
        await page.waitForTimeout(50);
      }
    });
    // The slowest picture of a run counts, and of the runs the best: 9, 14 and 6 in one, then 8,
    // 11 and 7 in another, leave 11.
    least.key = Math.min(least.key, Math.max(...pictures));
    await none;
    await page.waitForTimeout(300);
    const work = await workOf(session, async () => {
      const found = answer();
      await field.fill('对话');
      await found;
      await page.waitForTimeout(500);
    });
    least.answer = Math.min(least.answer, work);
  }
  await page.keyboard.press('Escape');
  return least;
}

export async function* sidebarFigures(browser: Browser): AsyncGenerator<Figure> {
  const { address, platform, close } = await startClient({ control: true });
  const few = await enter(browser, address, platform, 60);
  const many = await enter(browser, address, platform, 3000);
  try {
    for (const [page, count] of [
      [few, 60],
      [many, 3000],
    ] as const) {
      // Leaves the column closed again, as openingWork takes its first toggle for the opening.
      await toggle(page);
      await readToTheEnd(page, count);
      await toggle(page);
    }
    for (const isStale of [false, true]) {
      const ratio = (await openingWork(many, isStale)) / (await openingWork(few, isStale));
      const when = isStale ? 'after a minute' : 'again';
      yield {
        name: `opening 3,000 chats that were all read beside 60, ${when}`,
        ratio,
        limit: 1.5,
      };
    }
    const [searched, beside] = [
      await searchingWork(browser, many),
      await searchingWork(browser, few),
    ];
    yield {
      name: 'a search among 3,000 chats beside 60',
      ratio: searched.answer / beside.answer,
      limit: 1.5,
    };
    // 1000 / 60 is about 16.7 ms, one frame at 60 a second: 10 ms of work give 0.6.
    yield {
      name: 'work for a key in the search field, beside a frame',
      ratio: searched.key / (1000 / 60),
      limit: 1,
    };
  } finally {
    await few.close();
    await many.close();
    await close();
  }
}
