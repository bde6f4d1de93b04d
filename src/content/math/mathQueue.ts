/*
 * Keeps a queue of formulas and renders it in slices. A request joins or creates the job under its
 * key and asks for a drain; the drain loads the renderer, then settles job after job by removing
 * it and telling its subscribers. The flag drainRequested allows one drain at a time, and each
 * asks for the next while jobs remain. Beside the queue, renderMathAtOnce draws synchronously
 * within a small budget per frame.
 */
import { createViewportWatch } from '#base/nearViewport.ts';
import {
  cachedMathHtml,
  isMathRendererLoaded,
  loadMathRenderer,
  mathKey,
  renderMathHtml,
} from '#content/math/mathRenderer.ts';

/**
 * Formulas are drawn in idle moments, a few at a time, those in view first. Places that show the same
 * formula share one job.
 */
type Priority = 1 | 2;
export const IN_VIEW: Priority = 2;
export const OUT_OF_VIEW: Priority = 1;

interface Subscriber {
  resolve: (html: string) => void;
  reject: (error: unknown) => void;
}

interface MathRenderJob {
  tex: string;
  displayMode: boolean;
  priority: Priority;
  subscribers: Set<Subscriber>;
}

export interface MathRequest {
  promise: Promise<string>;
  cancel: () => void;
}

/** In the order of their first request. */
const jobs = new Map<string, MathRenderJob>();
let drainRequested = false;

/**
 * Counted in units of costOf, not in milliseconds: one display formula or four short inline ones
 * fill a slice.
 */
const SLICE_BUDGET = 4;
const IDLE_RESERVE = 7;

function costOf({ tex, displayMode }: MathRenderJob) {
  if (displayMode || tex.length > 120) return 4;
  return tex.length > 56 ? 2 : 1;
}

function nextJob(): MathRenderJob | undefined {
  let next: MathRenderJob | undefined;
  // The strict comparison keeps the earliest job among equals, as a Map iterates in insertion
  // order.
  for (const job of jobs.values()) if (!next || job.priority > next.priority) next = job;
  return next;
}

function settle(job: MathRenderJob, tell: (subscriber: Subscriber) => void) {
  jobs.delete(mathKey(job.tex, job.displayMode));
  job.subscribers.forEach(tell);
}

async function drain(deadline?: IdleDeadline) {
  try {
    await loadMathRenderer();
  } catch (error) {
    // The jobs must leave the queue here, or requestDrain would start over for them at once.
    for (const job of jobs.values()) settle(job, ({ reject }) => reject(error));
    return;
  }
  for (let spent = 0, job = nextJob(); job; job = nextJob()) {
    const html = renderMathHtml(job.tex, job.displayMode);
    settle(job, ({ resolve }) => resolve(html));
    spent += costOf(job);
    // After a timeout no idle time remains, so only the cost ends the slice. The check follows the
    // rendering, so a slice finishes at least one job.
    const isLate = deadline && !deadline.didTimeout && deadline.timeRemaining() < IDLE_RESERVE;
    if (spent >= SLICE_BUDGET || isLate) break;
  }
}

function requestDrain() {
  if (drainRequested || jobs.size === 0) return;
  drainRequested = true;
  const run = async (deadline?: IdleDeadline) => {
    await drain(deadline);
    drainRequested = false;
    requestDrain();
  };
  if ('requestIdleCallback' in window) requestIdleCallback(run, { timeout: 180 });
  else setTimeout(run, 18);
}

export function requestMathRender(
  tex: string,
  displayMode: boolean,
  priority: Priority,
): MathRequest {
  const cached = cachedMathHtml(tex, displayMode);
  if (cached) return { promise: Promise.resolve(cached), cancel() {} };

  const key = mathKey(tex, displayMode);
  const job = jobs.get(key) ?? { tex, displayMode, priority, subscribers: new Set() };
  jobs.set(key, job);
  if (priority > job.priority) job.priority = priority;

  const { promise, ...subscriber } = Promise.withResolvers<string>();
  job.subscribers.add(subscriber);
  requestDrain();
  return {
    promise,
    cancel() {
      job.subscribers.delete(subscriber);
      // A settled job may have a successor under the same key, which a late cancel must not
      // remove.
      if (job.subscribers.size === 0 && jobs.get(key) === job) jobs.delete(key);
    },
  };
}

/** Milliseconds of a task that formulas may take at once, so that short answers never show TeX. */
const AT_ONCE_BUDGET = 6;
let spentAtOnce = 0;

/** The formula now, if it is there or there is time for it; else nothing. Paper does not wait. */
export function renderMathAtOnce(tex: string, displayMode: boolean, force = false): string {
  const cached = cachedMathHtml(tex, displayMode);
  const hasTime = force || spentAtOnce < AT_ONCE_BUDGET;
  if (cached || !isMathRendererLoaded() || !hasTime) return cached;
  if (spentAtOnce === 0) requestAnimationFrame(() => (spentAtOnce = 0));
  const start = performance.now();
  const html = renderMathHtml(tex, displayMode);
  // The minimum keeps the sum above 0 even with a coarse clock; otherwise each call would schedule
  // another reset.
  spentAtOnce += Math.max(performance.now() - start, 0.01);
  return html;
}

export const watchMath = createViewportWatch(180, 160);
