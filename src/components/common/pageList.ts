/** A page to go to, or a gap of pages that are left out. */
export type PageEntry = { key: string; page: number } | { key: string; page?: undefined };

/** What a row of page buttons shows: both ends, and the current page with a neighbour on each side. */
export function pageList(pageCount: number, current: number): PageEntry[] {
  const last = Math.max(1, pageCount);
  const [from, to] =
    last <= 6
      ? [2, last - 1]
      : current < 4
        ? [2, 4]
        : current > last - 3
          ? [last - 3, last - 1]
          : [current - 1, current + 1];

  const pages = [1];
  for (let page = from; page <= to; page += 1) pages.push(page);
  if (last > 1) pages.push(last);

  const entries: PageEntry[] = [];
  pages.forEach((page, index) => {
    if (index && page - pages[index - 1] > 1) entries.push({ key: `ellipsis-${entries.length}` });
    entries.push({ key: `page-${page}`, page });
  });
  return entries;
}
