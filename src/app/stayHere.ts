/** Ways that have ended where they began, by their `complete`. */
const ended = new WeakSet<Promise<void>>();

/** Ends a way that only closed something over the page: no form asks whether it may be left. */
export function stayHere({ cancel, complete }: { cancel: () => void; complete: Promise<void> }) {
  ended.add(complete);
  cancel();
}

export const staysHere = (complete: Promise<void>) => ended.has(complete);

let isLed = false;

/** Tarnis itself leads through the history: what is still open over the page goes with it. */
export function leadThroughHistory(delta: number) {
  isLed = true;
  history.go(delta);
}

/** Whether the person has pressed the browser's Back, and not Tarnis. Each way asks once. */
export function isPressedBack({ type }: { type: string }): boolean {
  if (type !== 'popstate') return false;
  const isPressed = !isLed;
  isLed = false;
  return isPressed;
}
