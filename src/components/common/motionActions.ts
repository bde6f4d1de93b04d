import type { Attachment } from 'svelte/attachments';
import { on } from 'svelte/events';
import { prefersReducedMotion } from '#app/motion.ts';

/** Fast at first, then settling; `progress` runs from 0 to 1. */
export function easeOutQuart(progress: number): number {
  return 1 - (1 - Math.min(1, Math.max(0, progress))) ** 4;
}

interface CountUpOptions {
  value: number;
  /** Milliseconds. */
  duration?: number;
  delay?: number;
  format?: (value: number) => string;
  /** What stands there in the end, where that is more exact than the format. */
  end?: string;
}

const rounded = (value: number) => String(Math.round(value));

/** Counts an element's text up from zero. */
export function countUp(options: CountUpOptions): Attachment {
  const { value, duration = 900, delay = 0, format = rounded, end = format(value) } = options;
  return (element) => {
    if (prefersReducedMotion() || !Number.isFinite(value)) {
      element.textContent = end;
      return;
    }
    let frame = 0;
    element.textContent = format(0);
    const timer = setTimeout(() => {
      const start = performance.now();
      const step = (now: number) => {
        const progress = Math.min(1, (now - start) / duration);
        element.textContent = progress < 1 ? format(value * easeOutQuart(progress)) : end;
        if (progress < 1) frame = requestAnimationFrame(step);
      };
      frame = requestAnimationFrame(step);
    }, delay);
    return () => {
      clearTimeout(timer);
      cancelAnimationFrame(frame);
    };
  };
}

/** Finds the number in what a page shows, and how to write numbers in its place: "¥1,280", "85%". */
export function parseCountValue(
  value: unknown,
): { numeric: number; format: (value: number) => string } | undefined {
  if (typeof value === 'number' && Number.isFinite(value))
    return { numeric: value, format: rounded };

  const text = String(value ?? '');
  const run = text.match(/-?\d[\d,]*(?:\.\d+)?/)?.[0];
  if (!run) return;
  const decimals = run.split('.')[1]?.length ?? 0;
  const grouped = run.includes(',');
  return {
    numeric: Number(run.replaceAll(',', '')),
    format(number) {
      const [whole, fraction] = number.toFixed(decimals).split('.');
      const digits = grouped ? whole.replace(/\B(?=(\d{3})+$)/g, ',') : whole;
      return text.replace(run, () => (fraction ? `${digits}.${fraction}` : digits));
    },
  };
}

/** Lets the stylesheet draw an outline in. `--draw-duration` and `--draw-delay` set its time. */
export const drawPath: Attachment<SVGElement> = (element) => {
  if (prefersReducedMotion()) return;
  const length = element instanceof SVGGeometryElement ? element.getTotalLength() : 0;
  if (!(length > 0)) return;
  element.style.setProperty('--draw-len', String(Math.ceil(length)));
  element.dataset.draw = 'on';
};

/** Publishes the pointer's place in the window as `--px` and `--py`, from -1 to 1. */
export const pointerParallax: Attachment<HTMLElement> = (element) => {
  if (prefersReducedMotion() || !matchMedia('(pointer: fine)').matches) return;
  let [x, y, frame] = [0, 0, 0];

  function publish() {
    frame = 0;
    element.style.setProperty('--px', x.toFixed(3));
    element.style.setProperty('--py', y.toFixed(3));
  }
  const stopListening = on(
    window,
    'pointermove',
    ({ clientX, clientY }) => {
      x = (clientX / Math.max(innerWidth, 1)) * 2 - 1;
      y = (clientY / Math.max(innerHeight, 1)) * 2 - 1;
      frame ||= requestAnimationFrame(publish);
    },
    { passive: true },
  );
  return () => {
    stopListening();
    cancelAnimationFrame(frame);
  };
};
