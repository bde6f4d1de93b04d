import { on } from 'svelte/events';

/** How the top bar of a long page follows its scrolling. */
export class PageScroll {
  y = $state(0);
  /** The picture at the top has gone by. */
  solid = $state(false);
  /** On the way down the bar makes room. */
  hidden = $state(false);

  /** `cover` is the height of the picture, as a part of the screen. Call it in an effect. */
  follow(cover: number): () => void {
    let frame = 0;
    const look = () => {
      frame = 0;
      const { scrollY, innerHeight } = window;
      this.solid = scrollY > cover * innerHeight - 44;
      this.hidden = scrollY > 50 && scrollY > this.y + 4;
      this.y = scrollY;
    };
    look();
    const stop = on(window, 'scroll', () => (frame ||= requestAnimationFrame(look)), {
      passive: true,
    });
    return () => {
      cancelAnimationFrame(frame);
      stop();
    };
  }
}
