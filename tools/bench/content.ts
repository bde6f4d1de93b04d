/*
 * Yields the figures for drawing long texts: flushes while one streams in, the first screen, the
 * longest tasks, and the formulas that hold their HTML. The code here runs in Node and steers the
 * `bench` object of the page, as functions given to `evaluate` run there. The performance metrics
 * must be enabled and `bench.load` finished before anything is measured. The later figures build
 * on each other: scrolling and printing use the text that the first screen left on the page.
 */
import type { Browser, CDPSession, Page } from 'playwright-core';
import { median, type Figure } from './figure.ts';
import { longestTask, workOf } from './mainThread.ts';
import type { Bench, TextKind } from './page/main.ts';
import { openBenchSite } from './site.ts';

/**
 * Exists only in the page, so it may be used only inside functions given to `evaluate`.
 */
declare const bench: Bench;

const LENGTH = 30_000;
const FLUSHES = 30;

/** The work for one flush of a text that has already reached a length. */
async function flushCost(page: Page, session: CDPSession, kind: TextKind, length: number) {
  // Reaching the length happens outside `workOf`, so only the flushes after it are counted.
  await page.evaluate(([kind, length]) => bench.stream(kind, length), [kind, length] as const);
  const work = await workOf(session, () =>
    page.evaluate(([from, flushes]) => bench.flush(from, flushes), [length, FLUSHES]),
  );
  return work / FLUSHES;
}

async function* streamingFigures(page: Page, session: CDPSession): AsyncGenerator<Figure> {
  for (const kind of ['prose', 'formulas', 'code'] as const) {
    const ratios: number[] = [];
    for (let run = 0; run < 3; run++) {
      // Both lengths are measured within one run, so that each ratio compares neighbours in time.
      // If 2 ms become 3 ms, that is the limit of 1.5.
      const short = await flushCost(page, session, kind, 3000);
      ratios.push((await flushCost(page, session, kind, LENGTH)) / short);
    }
    const name = `streaming ${kind}: a flush at 30,000 characters beside one at 3,000`;
    yield { name, ratio: median(ratios), limit: 1.5 };
  }
}

/** The quickest of many runs is the one that other programs disturbed least. */
async function quickest(page: Page, act: 'lex' | 'firstScreen') {
  const times: number[] = [];
  for (let run = 0; run < 25; run++) {
    // A new text for each run, since one seen before could be answered from memory.
    await page.evaluate((length) => bench.prepare('formulas', length), LENGTH);
    // Lets work left over from clearing the last stage end before the clock starts.
    await page.waitForTimeout(60);
    times.push(await page.evaluate((act) => bench.timed(act), act));
  }
  return Math.min(...times);
}

async function firstScreenFigure(page: Page): Promise<Figure> {
  const lexer = await quickest(page, 'lex');
  // If the lexer takes 10 ms, the first screen may take 30.
  const ratio = (await quickest(page, 'firstScreen')) / lexer;
  return { name: 'the first screen of a long text beside the lexer alone', ratio, limit: 3 };
}

async function* finishedFigures(browser: Browser, page: Page): AsyncGenerator<Figure> {
  await page.evaluate((length) => bench.prepare('formulas', length), LENGTH);
  const appearing = await longestTask(browser, page, async () => {
    await page.evaluate(() => bench.firstScreen());
    // The trace goes on after the first screen, so that work put off until later counts as well.
    await page.waitForTimeout(2500);
  });
  yield {
    name: 'longest task while a long text appears, beside 50 ms',
    ratio: appearing / 50,
    limit: 1,
  };

  // The highest count at any step, not the last one: formulas that pile up on the way would
  // otherwise go unnoticed.
  let drawn = 0;
  const scrolling = await longestTask(browser, page, async () => {
    await page.mouse.move(640, 450);
    const height = await page.evaluate(() => document.body.scrollHeight);
    // Steps of 400 pixels over the height read at the start: 10,000 pixels take 25 steps.
    for (let at = 0; at < height; at += 400) {
      await page.mouse.wheel(0, 400);
      await page.waitForTimeout(60);
      drawn = Math.max(drawn, (await page.evaluate(() => bench.formulas())).drawn);
    }
  });
  yield { name: 'longest task while one scrolls, beside 50 ms', ratio: scrolling / 50, limit: 1 };
  yield { name: 'formulas that hold their HTML, beside 40', ratio: drawn / 40, limit: 1 };

  await page.emulateMedia({ media: 'print' });
  await page.waitForTimeout(2000);
  const paper = await page.evaluate(() => bench.formulas());
  // With a limit of 0 a single missing formula is too many: one of 200 gives 0.005 and is over.
  const missing = (paper.all - paper.drawn) / paper.all;
  yield { name: `formulas missing on paper, of ${paper.all}`, ratio: missing, limit: 0 };
}

export async function* contentFigures(browser: Browser): AsyncGenerator<Figure> {
  const site = await openBenchSite();
  const page = await browser.newPage({ viewport: { width: 1280, height: 900 } });
  try {
    const session = await page.context().newCDPSession(page);
    // Counts the thread's own processor time instead of time on the clock. `workOf` relies on this
    // to leave other programs out.
    await session.send('Performance.enable', { timeDomain: 'threadTicks' });
    await page.goto(site.address);
    await page.evaluate(() => bench.load());
    yield* streamingFigures(page, session);
    yield await firstScreenFigure(page);
    yield* finishedFigures(browser, page);
  } finally {
    await page.close();
    site.close();
  }
}
