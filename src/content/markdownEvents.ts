import type { Tokens } from 'marked';

/** A code block was saved: its whole Markdown, and its code before and after. */
export interface CodeSave {
  raw: string;
  oldContent: string;
  newContent: string;
  /** How many blocks with the same Markdown stand before it. */
  occurrence: number;
}

/** A task was ticked or unticked. */
export interface TaskClick {
  /** The block list that holds the task's list. */
  id: string;
  token: Tokens.List;
  tokenIdx: number;
  item: Tokens.ListItem;
  itemIdx: number;
  checked: boolean;
}
