/*
 * Ties the `panel` named in an address to a tab and a section of the wrongbook's page, and lists
 * the tab labels and the steps of the guide. The guide's steps use the same panel names, so the
 * type checker refuses a step that leads nowhere.
 */
import { textKey } from '#base/textKey.ts';

/** The tabs of a wrongbook's page. */
export const WRONGBOOK_DETAIL_PANELS = [
  { id: 'items', labelKey: textKey('Mistakes') },
  { id: 'review', labelKey: textKey('Review') },
  { id: 'import', labelKey: textKey('Import') },
  { id: 'more', labelKey: textKey('More') },
] as const;
/**
 * `as const` above keeps the ids literal; without it this would be plain `string`.
 */
export type WrongbookTab = (typeof WRONGBOOK_DETAIL_PANELS)[number]['id'];

/**
 * The keys are the accepted panel names. Each tab id is among them, and some tabs have further
 * names: 'extract' opens the import tab at its own section, while 'more' and 'overview' lead to
 * the same place. Null, an empty text or an unknown name falls back to `items`; the own-key check
 * also keeps inherited names such as 'constructor' out.
 */
const SECTIONS = {
  items: { tab: 'items', section: 'items' },
  review: { tab: 'review', section: 'review' },
  import: { tab: 'import', section: 'import' },
  extract: { tab: 'import', section: 'extract' },
  more: { tab: 'more', section: 'overview' },
  overview: { tab: 'more', section: 'overview' },
  chat: { tab: 'more', section: 'chat' },
} as const;
export type WrongbookPanel = keyof typeof SECTIONS;

/** What the address names as `panel`: its tab, and the section shown there. */
export const resolveWrongbookPanel = (panel: string | null) =>
  panel && Object.hasOwn(SECTIONS, panel) ? SECTIONS[panel as WrongbookPanel] : SECTIONS.items;

/** What a first visit is told, and where it is shown. */
export const WRONGBOOK_GUIDE_STEPS: { titleKey: string; bodyKey: string; panel: WrongbookPanel }[] =
  [
    {
      titleKey: textKey('Here is your smart wrongbook'),
      bodyKey: textKey(
        'Overview shows archived chats, extracted mistakes, source files, and export readiness in one place.',
      ),
      panel: 'overview',
    },
    {
      titleKey: textKey('AI extracts mistakes from chats'),
      bodyKey: textKey(
        'AI Cleanup turns archived conversations into structured cards with the question, student answer, correct answer, knowledge points, and source messages.',
      ),
      panel: 'extract',
    },
    {
      titleKey: textKey('Export a review pack with one click'),
      bodyKey: textKey(
        'Use PDF, DOCX, or the complete archive export to turn wrongbook items into a readable review document.',
      ),
      panel: 'overview',
    },
  ];
