import type { Attachment } from 'svelte/attachments';
import { nativeImageSrc } from '#app/imageSources.ts';

/**
 * `nativeImageSrc` for pictures in a long list: those of moments are fetched by script, which `loading`
 * doesn't hold back, so this one waits until the picture comes near the screen.
 */
export function nearbyImageSrc(source: string): Attachment<HTMLImageElement> {
  return (image) => {
    let release: void | (() => void);
    const observer = new IntersectionObserver(
      (entries) => {
        if (!entries.some(({ isIntersecting }) => isIntersecting)) return;
        observer.disconnect();
        release = nativeImageSrc(source)(image);
      },
      { rootMargin: '800px 0px' },
    );
    observer.observe(image);
    return () => {
      observer.disconnect();
      release?.();
    };
  };
}
