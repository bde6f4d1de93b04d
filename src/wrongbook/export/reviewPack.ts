/*
 * Runs the three exports of a wrongbook: it gathers title, subtitle and mistakes from the open
 * detail, has a writer turn them into a file, and hands that to saveAs. Each export goes through
 * run, which gives it an action name and replaces whatever it throws with one readable text. The
 * PDF and the plain DOCX respect the selection, while the archive takes the whole list along with
 * the chats.
 */
import { get } from 'svelte/store';
import type { WrongbookItem } from '#api/wrongbook.ts';
import { saveAs } from '#app/native/files.ts';
import { textKey } from '#base/textKey.ts';
import { i18n } from '#locales/i18n.ts';
import { formatDateTime } from '#wrongbook/record/values.ts';
import type { WrongbookDetail } from '#wrongbook/wrongbookDetail.svelte.ts';

/** What a document says at its top, and what stands in it. */
export interface ReviewPack {
  title: string;
  subtitle: string;
  items: WrongbookItem[];
}

/** A name that every file system takes. */
export const wrongbookExportFileName = (name?: string | null) =>
  (name || 'wrongbook').replace(/[\\/:*?"<>|]/g, '_').slice(0, 90) || 'wrongbook';

/** The mistakes that are chosen, in their order; all of them when none is. */
export const exportItems = ({ items, selectedItemIds }: WrongbookDetail) =>
  selectedItemIds.size ? items.filter(({ id }) => selectedItemIds.has(id)) : items;

/**
 * The title falls back to a translated word, unlike the file name, whose fallback is the fixed
 * "wrongbook".
 */
const titleOf = ({ wrongbook }: WrongbookDetail) => wrongbook?.name || get(i18n).t('Wrongbook');

/**
 * The count in the subtitle is taken after the selection is applied: 3 chosen out of 20 says 3.
 */
function packOf(detail: WrongbookDetail): ReviewPack {
  const { t } = get(i18n);
  const items = exportItems(detail);
  const time = formatDateTime(Date.now(), get(i18n));
  return {
    title: titleOf(detail),
    subtitle: t('Exported at {{time}} / {{count}} mistakes', { time, count: items.length }),
    items,
  };
}

export const exportPdf = (detail: WrongbookDetail) =>
  run(detail, 'exportPdf', textKey('Failed to generate PDF. Please try again later.'), async () => {
    // The writer and the fonts are loaded on demand and side by side, so a visitor who never
    // exports does not wait for them.
    const [{ writeReviewPackPdf }, { loadPdfFonts }] = await Promise.all([
      import('#wrongbook/export/reviewPackPdf.ts'),
      import('#documents/pdfFonts.ts'),
    ]);
    const pdf = await writeReviewPackPdf(packOf(detail), await loadPdfFonts(), get(i18n));
    const name = `${wrongbookExportFileName(detail.wrongbook?.name)}.pdf`;
    await saveAs(new Blob([pdf], { type: 'application/pdf' }), name);
    return textKey('PDF Exported');
  });

export const exportDocx = (detail: WrongbookDetail) =>
  run(
    detail,
    'exportDocx',
    textKey('Failed to generate DOCX. Please try again later.'),
    async () => {
      const { writeReviewPackDocx } = await import('#wrongbook/export/reviewPackDocx.ts');
      const name = `${wrongbookExportFileName(detail.wrongbook?.name)}.docx`;
      await saveAs(await writeReviewPackDocx(packOf(detail), get(i18n)), name);
      return textKey('DOCX Exported');
    },
  );

/** All mistakes, and what the student asked in the archived chats. */
export const exportArchive = (detail: WrongbookDetail) =>
  run(detail, 'exportArchive', textKey('Download failed. Please try again later.'), async () => {
    const { t } = get(i18n);
    // The last visit has kept no messages of the chats.
    if (!detail.isFresh || detail.folderChats.failure) await detail.reload();
    // A failure that still stands after the reload ends the export here, before a document without
    // its chats is written. The catch in run logs it and throws the download text instead.
    if (detail.folderChats.failure) throw detail.folderChats.failure;
    // Read after the reload, so that the lists are the ones it has brought.
    const { items, heldChats: chats, wrongbook } = detail;
    const { writeArchiveDocx } = await import('#wrongbook/export/reviewPackDocx.ts');
    const subtitle = t(
      'Student review version / Exported at {{time}} / Mistakes: {{items}} / Source chats: {{chats}}',
      { time: formatDateTime(Date.now(), get(i18n)), items: items.length, chats: chats.length },
    );
    const description = wrongbook?.description ?? '';
    const pack = { title: titleOf(detail), subtitle, items, chats, description };
    // The limit of 90 characters holds for the name alone; the suffix and extension are added
    // behind it. "Unit 1/2" becomes "Unit 1_2-" and the translated suffix.
    const name = `${wrongbookExportFileName(wrongbook?.name)}-${t('complete-wrongbook')}.docx`;
    await saveAs(await writeArchiveDocx(pack, get(i18n)), name);
    return textKey('DOCX Exported');
  });

/** Why a document could not be made is nothing that the person could mend. */
const run = (
  { actions }: WrongbookDetail,
  name: string,
  failed: string,
  write: () => Promise<string>,
) =>
  actions.run(name, async () => {
    try {
      return await write();
    } catch (failure) {
      console.error(failure);
      // What is thrown is the text key itself, not an Error, so the original failure is found just
      // in the console.
      throw failed;
    }
  });
