/** The pause until another code can be asked for. Stop it when its page goes. */
export class Countdown {
  seconds = $state(0);
  #end = 0;
  #timer?: ReturnType<typeof setInterval>;

  /** Begins anew, whatever was left. */
  start(seconds = 60) {
    this.stop();
    this.#end = Date.now() + seconds * 1000;
    this.#timer = setInterval(() => this.#look(), 1000);
    this.#look();
  }

  stop() {
    clearInterval(this.#timer);
    this.seconds = 0;
  }

  /** By the clock: a page that nobody looks at is woken rarely. */
  #look() {
    const left = Math.round((this.#end - Date.now()) / 1000);
    if (left > 0) this.seconds = left;
    else this.stop();
  }
}
