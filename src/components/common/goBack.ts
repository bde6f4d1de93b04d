import { goto } from '$app/navigation';

/** One page back, or to the fallback where this page was the first one opened. */
export function goBack(fallback: string) {
  if (history.length > 1) history.back();
  else void goto(fallback);
}
