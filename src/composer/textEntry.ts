import type { CatalogModel } from '#api/assistants.ts';
import type { ComposerFile } from '#chat/types.ts';
import type { VariableValues } from '#composer/inputVariables.ts';

/** What the composer asks of the field that the person writes in, whichever kind it is. */
export interface TextEntry {
  focus(): void;
  /** Replaces the text and selects its first `{{blank}}`. */
  setText(text: string): Promise<void>;
  /** Writes the values over their blanks. */
  replaceVariables(values: VariableValues): void;
}

/** What the editor of a message brings along besides the text. */
export interface MessageAids {
  onPickKnowledge: (record: ComposerFile) => void;
  onPickModel: (model: CatalogModel) => void;
  /** Gives how an unfinished text may go on, where people want that. */
  complete?: (text: string) => Promise<string | null>;
}

export interface SetTextOptions {
  /** Fill in what the text wants to know, and ask for the rest. */
  processVariables?: boolean;
  focus?: boolean;
}

/** `callback` runs once the text is complete: not at all when the person doesn't fill in its blanks. */
export type SetText = (
  text: string,
  callback?: (text: string) => unknown,
  options?: SetTextOptions,
) => Promise<void>;
