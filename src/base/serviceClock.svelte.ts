/** Seconds between two looks at the clock, which happen each second, from which on something is wrong. */
const LEAP = 10;

/** The service's time on this page. The clocks of school computers are wrong by minutes. */
export class ServiceClock {
  /** Unix seconds, as of the last tick. */
  seconds = $state(0);
  readonly #deviceTime: () => number;
  #ahead = 0;

  constructor(deviceTime = () => Date.now() / 1000) {
    this.#deviceTime = deviceTime;
    this.tick();
  }

  now = () => this.#deviceTime() + this.#ahead;

  /** Answers whether the device's clock was set, or slept: then only the service knows what time it is. */
  tick(): boolean {
    const before = this.seconds;
    this.seconds = this.now();
    return Math.abs(this.seconds - before) > LEAP;
  }

  /** Called with each answer of the service that says what time it is. */
  set(serverTime: number | undefined) {
    if (!serverTime) return;
    this.#ahead = serverTime - this.#deviceTime();
    this.tick();
  }
}
