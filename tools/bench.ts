/**
 * `npm run bench`: what must stay fast however long a text is, measured in Chromium. A figure is a ratio,
 * since machines differ: of two sizes, of a whole and a part, or of a count and its limit.
 */
import { chromium } from 'playwright-core';
import { chatFigures } from './bench/chat.ts';
import { contentFigures } from './bench/content.ts';
import type { Figure } from './bench/figure.ts';
import { passageFigures } from './bench/passages.ts';
import { returnFigures } from './bench/return.ts';
import { serviceFigures } from './bench/service.ts';
import { sidebarFigures } from './bench/sidebar.ts';
import { signInFigures } from './bench/signInPage.ts';
import { startFigures } from './bench/start.ts';
import { installBrowser } from './installBrowser.ts';

const browser = await chromium.launch({ executablePath: await installBrowser() });
const measures = [
  contentFigures,
  chatFigures,
  sidebarFigures,
  signInFigures,
  startFigures,
  returnFigures,
  serviceFigures,
  passageFigures,
];
let isOver = false;
try {
  for (const measure of measures)
    for await (const { name, ratio, limit } of measure(browser) as AsyncIterable<Figure>) {
      const over = ratio > limit;
      isOver ||= over;
      console.log(`${name}: ${ratio.toFixed(2)} (limit ${limit})${over ? ' over' : ''}`);
    }
} finally {
  await browser.close();
}
process.exit(isOver ? 1 : 0);
