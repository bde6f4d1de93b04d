/** The service's time on this page. The clocks of school computers are wrong by minutes. */
export class ExamClock {
  /** Unix seconds, a new one each second. */
  seconds = $state(0);
  readonly #deviceTime: () => number;
  #ahead = 0;

  constructor(deviceTime = () => Date.now() / 1000) {
    this.#deviceTime = deviceTime;
    this.tick();
  }

  now = () => this.#deviceTime() + this.#ahead;

  tick() {
    this.seconds = this.now();
  }

  /** Called with each answer of the service that says what time it is. */
  set(serverTime: number | undefined) {
    if (!serverTime) return;
    this.#ahead = serverTime - this.#deviceTime();
    this.tick();
  }
}
