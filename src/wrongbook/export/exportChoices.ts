/*
 * Builds the export menu of a wrongbook and the text that says how many mistakes an export covers.
 * Labels and states are worked out from `detail` at each call, so a caller has to call again to
 * see a change.
 */
import { textKey } from '#base/textKey.ts';
import { exportArchive, exportDocx, exportItems, exportPdf } from '#wrongbook/export/reviewPack.ts';
import type { Language } from '#wrongbook/record/values.ts';
import type { WrongbookDetail } from '#wrongbook/wrongbookDetail.svelte.ts';

const DOWNLOADING = textKey('Downloading...');
const GENERATING = textKey('Generating...');

/**
 * Held chats alone are enough for the archive, but not for paper: with 0 items and 2 chats, PDF
 * and DOCX are off and the archive is on.
 */
export const hasNothingToExport = ({ items, heldChats }: WrongbookDetail) =>
  !items.length && !heldChats.length;

/** What can be taken along of a wrongbook: the whole of it first, then its mistakes on paper. */
export const exportChoices = (detail: WrongbookDetail, { t }: Language) =>
  [
    {
      value: 'exportArchive',
      label: textKey('Download Complete Wrongbook'),
      running: DOWNLOADING,
      write: exportArchive,
      isOff: hasNothingToExport(detail),
    },
    {
      value: 'exportPdf',
      label: 'PDF',
      running: GENERATING,
      write: exportPdf,
      isOff: !detail.items.length,
    },
    {
      value: 'exportDocx',
      label: 'DOCX',
      running: GENERATING,
      write: exportDocx,
      isOff: !detail.items.length,
    },
  ].map(({ value, label, running, write, isOff }) => {
    // `value` is also the name under which the running action is looked up, so the two must stay
    // the same.
    const isRunning = detail.actions.isRunning(value);
    return {
      value,
      label: t(isRunning ? running : label),
      isRunning,
      disabled: isOff || isRunning,
      // The promise is dropped, so a caller can't await the export; `isRunning` tells its state.
      write: () => void write(detail),
    };
  });

/** Which mistakes the papers will hold. */
export function exportScope(detail: WrongbookDetail, { t }: Language) {
  // The selection decides only the wording here; the number comes from `exportItems` in both
  // cases.
  const count = exportItems(detail).length;
  return detail.selectedItemIds.size
    ? t('Export selected {{count}} items', { count })
    : t('Export all {{count}} items', { count });
}
