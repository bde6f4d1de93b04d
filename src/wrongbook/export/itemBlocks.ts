/*
 * Turns a mistake into labelled, coloured pieces of text that do not depend on a file format, so
 * the Word and PDF writers print the same content. Values are made into strings, trimmed and
 * passed through the tag and sign helpers, and each field then carries its own accent and fill
 * colour. An empty value still yields a field with empty text, and the writers decide what to do
 * with it.
 */
import type { WrongbookItem } from '#api/wrongbook.ts';
import { keepTags } from '#content/chatExport.ts';
import { isSpokenTag } from '#content/htmlTags.ts';
import { keepSigns, keepTerm } from '#content/keepSigns.ts';
import { PALETTE } from '#documents/palette.ts';
import {
  getItemAnalysis,
  getItemAnswer,
  getItemKnowledgePoints,
  getItemMistakeReason,
  getItemStudentAnswer,
  getItemTags,
  getItemTitle,
} from '#wrongbook/record/item.ts';
import { getItemOptions } from '#wrongbook/record/options.ts';
import { type Language, stringifyValue } from '#wrongbook/record/values.ts';

export interface PaperField {
  label: string;
  text: string;
  accent: string;
  fill: string;
}

/** An answer such as "<br>" or ">" is on paper, too. */
const asWritten = (text: string, keep = keepSigns) =>
  isSpokenTag(text) ? String(keepTags(text)) : keep(text);

export const paperOptions = (item: WrongbookItem) =>
  getItemOptions(item).map(({ label, text }) => ({ label, text: asWritten(text) }));

/** What stands on paper of a mistake, in its order. Empty fields are left out by whoever writes them. */
export function paperFields(item: WrongbookItem, index: number, language: Language) {
  const { t } = language;
  // Knowledge points, tags and prose go through keepTerm, while the two answers pass keepSigns
  // instead. Either way a text that is itself a spoken tag takes the keepTags path in asWritten.
  const field = (
    label: string,
    value: unknown,
    accent: string,
    fill: string,
    keep = keepTerm,
  ): PaperField => ({ label, text: asWritten(stringifyValue(value).trim(), keep), accent, fill });
  const { brand, brandSoft, surface, muted } = PALETTE;
  const points = getItemKnowledgePoints(item);
  // A tag that is also a knowledge point would be printed twice: points [force] and tags [force,
  // exam] leave just "exam" here.
  const tags = getItemTags(item).filter((tag) => !points.includes(tag));
  const { amber, amberSoft, green, greenSoft, red, redSoft } = PALETTE;
  return {
    question: field(t('Question'), getItemTitle(item, index, language), brand, surface),
    student: field(t('Student Answer'), getItemStudentAnswer(item), amber, amberSoft, keepSigns),
    correct: field(t('Correct Answer'), getItemAnswer(item), green, greenSoft, keepSigns),
    rest: [
      field(t('Analysis'), getItemAnalysis(item), brand, brandSoft),
      field(t('Mistake Reason'), getItemMistakeReason(item), red, redSoft),
      field(t('Knowledge Points'), points.join(' / '), brand, surface),
      field(t('Tags'), tags.join(' / '), muted, surface),
    ],
  };
}
