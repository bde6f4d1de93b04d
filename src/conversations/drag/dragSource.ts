import { flushSync, mount, unmount } from 'svelte';
import type { Attachment } from 'svelte/attachments';
import { on } from 'svelte/events';
import DragGhost from '#conversations/drag/DragGhost.svelte';
import { letGo, takeUp, type FolderDragPayload } from '#conversations/drag/dragPayload.ts';

/** Lets a row be dragged onto a `dropTarget`. */
export function dragSource(payload: FolderDragPayload, name: string): Attachment<HTMLElement> {
  return (row) => {
    row.draggable = true;
    let release = () => {};
    const stops = [
      on(row, 'dragstart', (event) => {
        // Rows lie in one another; the innermost one goes.
        event.stopPropagation();
        takeUp(event.dataTransfer!, payload);
        const ghost = showGhost(event.dataTransfer!, payload.type, name);
        const stop = on(document, 'dragover', keepElsewhere);
        row.dataset.dragged = '';
        release = () => {
          release = () => {};
          ghost();
          stop();
          letGo();
          delete row.dataset.dragged;
        };
      }),
      on(row, 'dragend', () => release()),
    ];
    return () => {
      release();
      for (const stop of stops) stop();
      row.draggable = false;
    };
  };
}

/** No other place takes it: a text field would write down what the row carries. */
function keepElsewhere(event: DragEvent) {
  if (event.defaultPrevented) return;
  event.preventDefault();
  event.dataTransfer!.dropEffect = 'none';
}

function showGhost(data: DataTransfer, type: FolderDragPayload['type'], name: string) {
  const ghost = mount(DragGhost, { target: document.body, props: { type, name } });
  flushSync();
  data.setDragImage(document.body.lastElementChild!, 0, 0);
  return () => void unmount(ghost);
}
