import type { PromptSuggestion } from '#api/runtimeSettings.ts';
import { isRecord } from '#base/records.ts';

/** Older lists hold one text as the title. One that is as it should be stays the same object. */
export function withTwoTitles(suggestion: PromptSuggestion): PromptSuggestion {
  const title: unknown = suggestion.title;
  if (Array.isArray(title)) return suggestion;
  return { ...suggestion, title: [typeof title === 'string' ? title : '', ''] };
}

/** The suggestions in an exported file; throws for any other. */
export function readPromptSuggestions(text: string): PromptSuggestion[] {
  const list: unknown = JSON.parse(text);
  if (!Array.isArray(list) || !list.every(isRecord))
    throw new SyntaxError('No list of suggestions');
  return list.map((entry) => withTwoTitles(entry as unknown as PromptSuggestion));
}
