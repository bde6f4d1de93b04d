/** Only this part of the page goes on paper. */
export function printReport(part: HTMLElement | undefined) {
  if (!part) return;
  part.dataset.onPaper = 'true';
  window.addEventListener('afterprint', () => delete part.dataset.onPaper, { once: true });
  window.print();
}
