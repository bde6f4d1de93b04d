/** Only this part of the page goes on paper, under the name of the exam, which a file of it gets too. */
export function printReport(part: HTMLElement | undefined, exam: string) {
  if (!part) return;
  const { title } = document;
  part.dataset.onPaper = document.title = exam;
  const tidyUp = () => {
    delete part.dataset.onPaper;
    document.title = title;
  };
  window.addEventListener('afterprint', tidyUp, { once: true });
  window.print();
}
