import { getContext, setContext, tick } from 'svelte';
import { get } from 'svelte/store';
import { beforeNavigate, goto } from '$app/navigation';
import { leadThroughHistory, staysHere } from '#app/stayHere.ts';
import { user } from '#app/stores.ts';
import { wait } from '#base/idle.ts';
import { keepDraft } from '#components/common/keepDraft.svelte.ts';

const AROUND = Symbol('what takes guards away');

/**
 * For a dialog that is closed without the page being left: asks before it goes with something to lose. Made
 * while it starts; answers how it is closed.
 */
export function guardedClosing() {
  const guards = new Set<LeaveGuard>();
  setContext(AROUND, guards);
  return (close: () => void) => {
    const holding = [...guards].find((guard) => guard.isHolding);
    if (holding) holding.leaveFor(close);
    else close();
  };
}

/**
 * Holds whoever is about to leave a page with something to lose. Made while a component starts; its dialog
 * shows while something is `wanted`, and its button calls `leave`.
 */
export class LeaveGuard {
  /** What the person wants to do that leads away. */
  wanted = $state.raw<() => unknown>();
  readonly #hasSomethingToLose: () => boolean;
  #mayLeave = $state(false);
  #settle = () => {};

  constructor(
    hasSomethingToLose: () => boolean,
    /** Whether an address still shows what could be lost. */
    isHere = (to: URL, here: URL) => to.pathname === here.pathname,
  ) {
    this.#hasSomethingToLose = hasSomethingToLose;
    const around = getContext<Set<LeaveGuard> | undefined>(AROUND);
    $effect(() => {
      around?.add(this);
      return () => around?.delete(this);
    });
    beforeNavigate((navigation) => {
      const { from, to, willUnload, cancel, complete } = navigation;
      // Another guard may keep the person here after all.
      complete.then(this.#settle, this.#settle);
      // Whoever has signed out has nothing left to save.
      if (!this.isHolding || !get(user) || staysHere(complete)) return;
      // After Back the browser's own address is the new one already.
      if (to && from && isHere(to.url, from.url)) return;
      cancel();
      // The browser asks by itself when the page goes away.
      if (!to) return;
      if (navigation.type === 'popstate') this.wanted = () => this.#goBy(navigation.delta);
      else this.wanted = () => (willUnload ? unload(to.url) : goto(to.url));
    });
  }

  /** Back leads back: an entry of its own would bring the person to this page again. */
  #goBy(delta: number) {
    leadThroughHistory(delta);
    return new Promise<void>((settle) => (this.#settle = settle));
  }

  /** Keeps through a reload and an ended session what could be lost, as `keepDraft` does. */
  keep<Draft>(name: string, read: () => Draft, restore: (draft: Draft) => void) {
    keepDraft(name, () => this.isHolding && read(), restore);
  }

  get isHolding() {
    return !this.#mayLeave && this.#hasSomethingToLose();
  }

  /** Does what leads away from here, or asks before it. */
  leaveFor(action: () => unknown) {
    if (this.#hasSomethingToLose()) this.wanted = action;
    else void action();
  }

  async leave(action = this.wanted) {
    this.#mayLeave = true;
    // What was kept goes with it.
    await tick();
    try {
      await action?.();
    } finally {
      this.#mayLeave = false;
    }
  }
}

/** Until the browser has gone, the guard holds nobody. */
function unload({ href }: URL) {
  location.assign(href);
  return wait(5000);
}
