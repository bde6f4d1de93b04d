import { on } from 'svelte/events';
import { isTextField } from '#app/keyboardCore.ts';

/**
 * What is dropped where nobody takes it would open in place of the page, and what was typed there would be gone. Text
 * fields take links as text, and buttons that choose files take these.
 */
export function refuseStrayDrops(): () => void {
  function refuse(event: DragEvent) {
    const { dataTransfer, defaultPrevented } = event;
    const target = event.target as Element;
    if (defaultPrevented || !dataTransfer) return;
    const isTaken = dataTransfer.types.includes('Files')
      ? target.matches('input[type="file"]')
      : !dataTransfer.types.includes('text/uri-list') || isTextField(target);
    if (isTaken) return;
    event.preventDefault();
    dataTransfer.dropEffect = 'none';
  }
  const stops = [on(window, 'dragover', refuse), on(window, 'drop', refuse)];
  return () => stops.forEach((stop) => stop());
}
