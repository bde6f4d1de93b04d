import { get } from 'svelte/store';
import { beforeNavigate, goto } from '$app/navigation';
import { user } from '#app/stores.ts';

/**
 * Holds whoever is about to leave a page with something to lose. Made while a component starts; its dialog
 * shows while something is `wanted`, and its button calls `leave`.
 */
export class LeaveGuard {
  /** What the person wants to do that leads away. */
  wanted = $state.raw<() => unknown>();
  readonly #hasSomethingToLose: () => boolean;
  #mayLeave = false;

  constructor(
    hasSomethingToLose: () => boolean,
    /** Whether an address still shows what could be lost. */
    isHere = ({ pathname }: URL) => pathname === location.pathname,
  ) {
    this.#hasSomethingToLose = hasSomethingToLose;
    beforeNavigate(({ to, cancel }) => {
      // Whoever has signed out has nothing left to save.
      if (this.#mayLeave || !hasSomethingToLose() || !get(user)) return;
      if (to && isHere(to.url)) return;
      cancel();
      // The browser asks by itself when the page goes away.
      if (to) this.wanted = () => goto(to.url);
    });
  }

  /** Does what leads away from here, or asks before it. */
  leaveFor(action: () => unknown) {
    if (this.#hasSomethingToLose()) this.wanted = action;
    else void action();
  }

  async leave(action = this.wanted) {
    this.#mayLeave = true;
    try {
      await action?.();
    } finally {
      this.#mayLeave = false;
    }
  }
}
