import type { Browser, CDPSession, Page } from 'playwright-core';

/** The main thread's own work in milliseconds while something happens; other programs do not count. */
export async function workOf(session: CDPSession, act: () => Promise<unknown>) {
  const taskTime = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000;
  };
  const start = await taskTime();
  await act();
  return (await taskTime()) - start;
}

interface TraceEvent {
  name: string;
  pid: number;
  tid: number;
  ts: number;
  tdur?: number;
  args?: { name?: string };
}

/** What the main thread does while something happens, in its order. `tdur` is its own time in microseconds. */
async function traceOf(browser: Browser, page: Page, act: () => Promise<unknown>) {
  await browser.startTracing(page, { categories: ['toplevel', 'devtools.timeline'] });
  await act();
  const trace = (await browser.stopTracing()).toString();
  const { traceEvents } = JSON.parse(trace) as { traceEvents: TraceEvent[] };
  const main = traceEvents.find(({ args }) => args?.name === 'CrRendererMain');
  return traceEvents
    .filter(({ pid, tid }) => pid === main?.pid && tid === main?.tid)
    .toSorted((one, other) => one.ts - other.ts);
}

const isTask = ({ name }: TraceEvent) => name.endsWith('RunTask');

/** The longest task in milliseconds while something happens. */
export async function longestTask(browser: Browser, page: Page, act: () => Promise<unknown>) {
  const tasks = (await traceOf(browser, page, act)).filter(isTask);
  return Math.max(...tasks.map(({ tdur = 0 }) => tdur / 1000));
}

/** The milliseconds of work between each picture and the next one while something happens. */
export async function workPerPicture(browser: Browser, page: Page, act: () => Promise<unknown>) {
  const pictures = [0];
  for (const event of await traceOf(browser, page, act)) {
    if (isTask(event)) pictures[pictures.length - 1] += (event.tdur ?? 0) / 1000;
    else if (event.name === 'Layerize') pictures.push(0);
  }
  return pictures;
}

const FRAME = 1000 / 60;

/** Of the frames of a screen the share that goes by while the page still works on a picture. */
export async function droppedShare(browser: Browser, page: Page, act: () => Promise<unknown>) {
  let duration = 0;
  const pictures = await workPerPicture(browser, page, async () => {
    const start = performance.now();
    await act();
    duration = performance.now() - start;
  });
  const missed = pictures.map((work) => Math.floor(work / FRAME));
  return missed.reduce((sum, frames) => sum + frames, 0) / (duration / FRAME);
}
