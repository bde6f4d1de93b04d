import { asRecord } from '#base/records.ts';
import { decodeMarkdownEntities } from '#content/htmlText.ts';

/** A question that a new chat offers. */
export interface Suggestion {
  id: string;
  title: string;
  /** Never shown, but found. */
  subtitle: string;
  content: string;
}

const readText = (value: unknown) =>
  typeof value === 'string' ? decodeMarkdownEntities(value).trim() : '';

/** What administrators and models suggest, without what can't be used. */
export function readSuggestions(list: unknown): Suggestion[] {
  if (!Array.isArray(list)) return [];
  return list.flatMap((entry, position) => {
    const { id, title, content } = asRecord(entry);
    const question = readText(content);
    if (!question) return [];
    const [first = '', second = ''] = [title].flat().map(readText);
    const name = ['string', 'number'].includes(typeof id) ? String(id).trim() : '';
    return {
      id: `${name || 'suggestion'}-${position}`,
      title: first,
      subtitle: second,
      content: question,
    };
  });
}

/** Where nobody has suggested anything; each text is a key to translate. */
export const LEARNING_CARDS = [
  {
    title: ['Review a mistake', 'Turn one problem into a wrongbook item'],
    content: 'Help me analyze this mistake and create a short review plan.',
  },
  {
    title: ['Generate practice', 'Get targeted questions with answers'],
    content: 'Create five practice questions for this topic and explain the answers.',
  },
  {
    title: ['Explain a concept', 'Use steps, examples, and common mistakes'],
    content: 'Explain this concept clearly with one example and one common mistake.',
  },
];
