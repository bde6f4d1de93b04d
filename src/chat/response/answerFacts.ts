import { getMarkdownAnswerMap } from '#content/answerMap.ts';
import { replacePromptTokens } from '#content/answerText.ts';
import { stripHiddenDetails } from '#content/exportFilters.ts';

const LONG_TEXT = 700;
const MANY_LINES = 8;
/** Longer answers are outlined too late to be of use. */
const LONGEST_MAPPED = 45_000;

/** What the answer says, without what the model thought and looked up. */
export const spokenText = (content: string) => stripHiddenDetails(content).trim();

export const isLongText = (text: string) => text.length > LONG_TEXT;

/** Worth buttons at its top: whoever reads that far down has lost the others from sight. */
export const needsQuickActions = (text: string) =>
  isLongText(text) || text.split(/\r\n|\r|\n/).length > MANY_LINES;

interface Names {
  model?: string;
  user?: string;
}

/** The outline of an answer, for jumping. `prefix` is the id under which its text is shown. */
export function outlineAnswer(content: string, prefix: string, { model, user }: Names = {}) {
  const text = replacePromptTokens(content, model, user);
  return spokenText(text).length <= LONGEST_MAPPED ? getMarkdownAnswerMap(text, prefix) : [];
}

/** What to call whoever answered, also when the model is gone. */
export function assistantName(modelId: string, model?: { name?: string }): string {
  if (model?.name) return model.name;
  return modelId.startsWith('Tarnis-')
    ? modelId.replace('-v1', '').replace('-', ' ')
    : 'Tarnis Assistant';
}
