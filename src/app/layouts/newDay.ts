import { on } from 'svelte/events';
import { writeTextsAnew } from '#locales/i18n.ts';

const EVERY = 60_000;

/** Pages stay open overnight: what they call "today" is "yesterday" in the morning. */
export function watchNewDay(): () => void {
  let day = new Date().toDateString();
  function look() {
    const today = new Date().toDateString();
    if (today === day || document.hidden) return;
    day = today;
    writeTextsAnew();
  }
  const timer = setInterval(look, EVERY);
  const stop = on(document, 'visibilitychange', look);
  return () => {
    clearInterval(timer);
    stop();
  };
}
