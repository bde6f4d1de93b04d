/**
 * Marks a text that stands in data and is looked up elsewhere, such as the name of a tab: it is given
 * back as it is, and `npm run check` asks for its Chinese.
 */
export const textKey = (key: string) => key;

/** The same for a table that holds nothing but such texts. */
export const textKeys = <Table extends object>(table: Table) => table;
