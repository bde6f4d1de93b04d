const TEXT_FIELD = [
  'input:not([type="button"], [type="checkbox"], [type="radio"])',
  'textarea',
  'select',
  '[contenteditable="true"], [contenteditable="plaintext-only"]',
  '[role="textbox"]',
].join();

/** Whether typing goes into the element, or into a field around it. */
export function isTextField(element: Element | null | undefined): element is HTMLElement {
  return Boolean(element?.closest(TEXT_FIELD));
}
