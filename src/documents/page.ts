/** How all documents that people take along are laid out. */

/** A4, in millimetres. */
export const EXPORT_PDF_PAGE_MM = { width: 210, height: 297 };
export const EXPORT_PDF_PRINT_MARGIN_MM = { x: 16, top: 18, bottom: 18 };
/** Twentieths of a point: 2 cm. */
export const EXPORT_DOCX_PRINT_MARGIN_TWIPS = { top: 1134, right: 1134, bottom: 1134, left: 1134 };

export const getExportPdfContentWidthMM = () =>
  EXPORT_PDF_PAGE_MM.width - 2 * EXPORT_PDF_PRINT_MARGIN_MM.x;

export const getExportPdfContentHeightMM = () =>
  EXPORT_PDF_PAGE_MM.height - EXPORT_PDF_PRINT_MARGIN_MM.top - EXPORT_PDF_PRINT_MARGIN_MM.bottom;

export const createDocxPrintSectionProperties = () => ({
  page: { margin: { ...EXPORT_DOCX_PRINT_MARGIN_TWIPS } },
});
