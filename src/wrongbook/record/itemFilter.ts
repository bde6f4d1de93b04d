/*
 * Narrows a list of mistakes to those that meet every condition set in a filter, in the order they
 * came. The plain comparisons come first and the word search last, so text is put together only
 * for mistakes that passed the rest. That text is kept per mistake and language for the next key
 * pressed. The review status is looked up apart from it on each call.
 */
import type { WrongbookItem } from '#api/wrongbook.ts';
import {
  getItemAnalysis,
  getItemAnswer,
  getItemKnowledgePoints,
  getItemMistakeReason,
  getItemSourceChatTitle,
  getItemSourceKind,
  getItemStudentAnswer,
  getItemSubject,
  getItemTags,
  getItemTitle,
  getItemType,
  SOURCES,
} from '#wrongbook/record/item.ts';
import { getItemOptions } from '#wrongbook/record/options.ts';
import {
  getReviewState,
  getReviewStatus,
  matchesReviewFilter,
  REVIEW_STATUSES,
  type ReviewStates,
} from '#wrongbook/record/review.ts';
import { type Language, stringifyValue } from '#wrongbook/record/values.ts';

/** An empty word filters nothing. */
export interface ItemFilter {
  query: string;
  subject: string;
  source: string;
  /**
   * A key that `matchesReviewFilter` knows, such as `reviewed_7`; a word it doesn't know lets
   * every mistake through.
   */
  review: string;
  tag: string;
  type: string;
  selectedOnly: boolean;
}

export const noFilter = (): ItemFilter => ({
  query: '',
  subject: '',
  source: '',
  review: '',
  tag: '',
  type: '',
  selectedOnly: false,
});

/** Thousands of texts are put together once, not with every key. */
const texts = new WeakMap<WrongbookItem, { language: string; text: string }>();

function searchText(item: WrongbookItem, language: Language): string {
  // Texts are found by the object itself, not by its id, so a corrected mistake must arrive as a
  // new object, or its old text is still searched.
  const known = texts.get(item);
  if (known?.language === language.language) return known.text;
  const text = [
    getItemTitle(item, 0, language),
    getItemSubject(item),
    language.t(SOURCES[getItemSourceKind(item)]),
    getItemOptions(item)
      .map(({ label, text }) => `${label} ${text}`)
      .join(' '),
    stringifyValue(getItemStudentAnswer(item)),
    stringifyValue(getItemAnswer(item)),
    stringifyValue(getItemAnalysis(item)),
    getItemMistakeReason(item),
    getItemKnowledgePoints(item).join(' '),
    getItemTags(item).join(' '),
    getItemSourceChatTitle(item),
  ]
    .filter(Boolean)
    .join('\n')
    .toLowerCase();
  // There is one entry per mistake: after a change of language the new text replaces the old one.
  texts.set(item, { language: language.language, text });
  return text;
}

export function filterWrongbookItems(
  items: WrongbookItem[],
  { query, subject, source, review, tag, type, selectedOnly }: ItemFilter,
  about: { selected: ReadonlySet<string>; states: ReviewStates; language: Language },
): WrongbookItem[] {
  // The query is sought as one phrase: " Foo Bar " finds "foo bar", but not "bar foo".
  const words = query.trim().toLowerCase();
  const { selected, states, language } = about;
  const holdsWords = (item: WrongbookItem) => {
    if (!words || searchText(item, language).includes(words)) return true;
    // The status stays out of the kept text because it changes with `states` and with the clock
    // while the mistake stays the same object.
    const status = REVIEW_STATUSES[getReviewStatus(getReviewState(item, states))];
    return language.t(status).toLowerCase().includes(words);
  };
  return items.filter(
    (item) =>
      (!selectedOnly || selected.has(item.id)) &&
      (!subject || getItemSubject(item) === subject) &&
      (!source || getItemSourceKind(item) === source) &&
      (!review || matchesReviewFilter(getReviewState(item, states), review)) &&
      (!tag || getItemTags(item).includes(tag)) &&
      (!type || getItemType(item) === type) &&
      holdsWords(item),
  );
}
