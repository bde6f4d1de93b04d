import type { Attachment } from 'svelte/attachments';

/** Three pictures: whoever misses them sees no words fade in. */
const LATE = 50;

let isLate = false;

/** Fading draws the same words again and again: a device that falls behind does without. */
function watchPace() {
  const start = performance.now();
  requestAnimationFrame(() => (isLate = performance.now() - start > LATE));
}

/**
 * Text that arrives word by word. What stands already stays the same text node, which is only added to,
 * so a selection in it lives on; the newest words fade in behind it.
 */
export function growingText(text: () => string): Attachment<HTMLElement> {
  return (element) => {
    const settled = element.appendChild(document.createTextNode(''));
    let arriving: HTMLElement | undefined;

    function settle() {
      if (!arriving) return;
      settled.appendData(arriving.textContent ?? '');
      arriving.remove();
      arriving = undefined;
    }

    $effect(() => {
      const next = text();
      settle();
      const common = commonLength(settled.data, next);
      if (common < settled.length) settled.deleteData(common, settled.length - common);
      if (common === next.length) return;
      watchPace();
      if (isLate) return settled.appendData(next.slice(common));
      arriving = document.createElement('span');
      arriving.className = 'tn-arriving';
      arriving.textContent = next.slice(common);
      element.append(arriving);
    });
  };
}

function commonLength(before: string, after: string) {
  if (after.startsWith(before)) return before.length;
  let length = 0;
  while (length < after.length && before[length] === after[length]) length += 1;
  return length;
}
