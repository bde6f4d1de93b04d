/** A tab that is also found by other words than its title. */
export interface WordedTab {
  /** The English text; the view translates it. */
  title: string;
  keywords: readonly string[];
}

/** The tabs whose title or one of whose keywords holds the text; all for a blank one. */
export function findTabs<Tab extends WordedTab>(
  tabs: readonly Tab[],
  text: string,
  titleOf = (tab: Tab) => tab.title,
): Tab[] {
  const wanted = text.trim().toLowerCase();
  return tabs.filter((tab) =>
    [titleOf(tab).toLowerCase(), ...tab.keywords].some((words) => words.includes(wanted)),
  );
}
