/** How a caller names a dialog. Without a name it is called by its first heading. */
export interface DialogLabelProps {
  ariaLabel?: string;
  ariaLabelledby?: string;
  ariaDescribedby?: string;
  'aria-label'?: string | null;
  'aria-labelledby'?: string | null;
  'aria-describedby'?: string | null;
}

/** The labelling attributes of a dialog box: either the id of a title or a text, never both. */
export function dialogLabels(props: DialogLabelProps, titleId: string, fallback: string) {
  const label = props.ariaLabel || props['aria-label'];
  const labelledby =
    props.ariaLabelledby || props['aria-labelledby'] || (label ? '' : titleId) || undefined;
  return {
    'aria-labelledby': labelledby,
    'aria-label': labelledby ? undefined : label || fallback,
    'aria-describedby': props.ariaDescribedby || props['aria-describedby'] || undefined,
  };
}

const TITLE =
  '[data-dialog-title], h1, h2, h3, h4, h5, h6, .text-xl.font-medium, .text-lg.font-medium, .text-lg.self-center';

/** The id of the first heading in a box; one without an id receives the given one. */
export function findTitleId(box: Element, newId: string): string {
  const title = box.querySelector(TITLE);
  if (!title) return '';
  title.id ||= newId;
  return title.id;
}
