import type { Cancel, Clock } from '#chat/session/clock.ts';

const TICK = 5_000;
const STILL_WAITING = 30_000;
const ASK = 40_000;
const GIVE_UP = 45_000;

interface Watched {
  /** Without an answer on its way there is nothing to watch. */
  isWaiting: () => boolean;
  /** Nothing at all has come since the question was sent. */
  onWaiting: () => void;
  /** Looks elsewhere for news, which then calls `touch`. False when there is nobody to ask. */
  onSilence: () => boolean;
  onStall: () => void;
}

/** Notices answers that have fallen silent. Every sign of life calls `touch`. */
export class StallWatchdog {
  #clock: Clock;
  #watched: Watched;
  #cancel: Cancel | undefined;
  #heardAt = 0;
  /** Whether "still waiting" is still worth saying. */
  #mayTell = false;
  #asked = false;

  constructor(clock: Clock, watched: Watched) {
    this.#clock = clock;
    this.#watched = watched;
  }

  start() {
    this.stop();
    this.touch();
    this.#mayTell = true;
    this.#cancel = this.#clock.every(TICK, () => this.check());
  }

  stop() {
    this.#cancel?.();
    this.#cancel = undefined;
  }

  touch() {
    this.#heardAt = this.#clock.now();
    this.#mayTell = false;
    this.#asked = false;
  }

  /** Runs by itself; a page that was hidden, or a device that slept, calls it on waking. */
  check() {
    if (!this.#cancel) return;
    if (!this.#watched.isWaiting()) return this.stop();
    const silence = this.#clock.now() - this.#heardAt;
    if (silence >= ASK && !this.#asked) {
      this.#asked = this.#watched.onSilence();
      if (this.#asked) return;
    }
    if (silence > GIVE_UP) {
      this.stop();
      this.#watched.onStall();
    } else if (silence > STILL_WAITING && this.#mayTell) {
      this.#mayTell = false;
      this.#watched.onWaiting();
    }
  }
}
