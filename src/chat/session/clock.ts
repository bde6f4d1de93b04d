import { runWhenIdle } from '#base/idle.ts';

/** Calls off what was planned; afterwards it does nothing. */
export type Cancel = () => void;

/** All waiting of the chat goes through a clock, so that a test can hold time in its hands. */
export interface Clock {
  /** Milliseconds since 1970. */
  now(): number;
  after(milliseconds: number, action: () => void): Cancel;
  every(milliseconds: number, action: () => void): Cancel;
  /** Before the next picture is drawn. */
  nextFrame(action: () => void): Cancel;
  whenIdle(action: () => void): Cancel;
}

export const systemClock: Clock = {
  now: () => Date.now(),
  after(milliseconds, action) {
    const timer = setTimeout(action, milliseconds);
    return () => clearTimeout(timer);
  },
  every(milliseconds, action) {
    const timer = setInterval(action, milliseconds);
    return () => clearInterval(timer);
  },
  nextFrame(action) {
    const frame = requestAnimationFrame(action);
    return () => cancelAnimationFrame(frame);
  },
  whenIdle: (action) => runWhenIdle(action),
};
