import type { Attachment } from 'svelte/attachments';
import { on } from 'svelte/events';
import {
  draggedHere,
  holdsRow,
  readDragPayload,
  type FolderDragPayload,
} from '#conversations/drag/dragPayload.ts';

/** What has been let go over a place: a chat or folder of the sidebar, or files. */
export interface Dropped {
  row: FolderDragPayload | null;
  files: File[];
}

/** The place that would take what is held now. There is one at a time, the innermost. */
let pointedAt: HTMLElement | null = null;

function pointAt(place: HTMLElement | null) {
  delete pointedAt?.dataset.drop;
  pointedAt = place;
  if (place) place.dataset.drop = '';
}

/** Takes rows of the sidebar and files. What a place refuses goes to none of those around it either. */
export function dropTarget(
  take: (dropped: Dropped) => void,
  refuses: (row: FolderDragPayload) => boolean = () => false,
): Attachment<HTMLElement> {
  return (place) => {
    const stops = [
      on(place, 'dragover', (event) => {
        const data = event.dataTransfer!;
        const isRow = holdsRow(data);
        if (!isRow && !data.types.includes('Files')) return;
        event.stopPropagation();
        const row = isRow && draggedHere();
        const isRefused = row && refuses(row);
        if (!isRefused) event.preventDefault();
        pointAt(isRefused ? null : place);
      }),
      on(place, 'dragleave', ({ relatedTarget }) => {
        if (pointedAt === place && !place.contains(relatedTarget as Node | null)) pointAt(null);
      }),
      on(place, 'drop', (event) => {
        if (pointedAt !== place) return;
        event.preventDefault();
        event.stopPropagation();
        pointAt(null);
        const data = event.dataTransfer!;
        const dropped = { row: readDragPayload(data), files: [...data.files] };
        if (dropped.row || dropped.files.length) take(dropped);
      }),
    ];
    return () => {
      if (pointedAt === place) pointAt(null);
      for (const stop of stops) stop();
    };
  };
}
