/** What can be asked about words that the reader has selected in an answer. */
export interface SelectionAction {
  id: string;
  label: string;
  /**
   * "{{SELECTED_CONTENT}}" stands for the selection as a quote, "{{CONTENT}}" for the bare words,
   * "{{INPUT_CONTENT}}" for what the person types. `{{a text|tool:id="…"}}` and `{{TOOL:…}}` name tools.
   */
  prompt?: string;
}

export const builtInActions = (t: (key: string) => string): SelectionAction[] => [
  { id: 'ask', label: t('Ask'), prompt: '{{SELECTED_CONTENT}}\n\n\n{{INPUT_CONTENT}}' },
  { id: 'explain', label: t('Explain'), prompt: `{{SELECTED_CONTENT}}\n\n\n${t('Explain')}` },
];

export const needsInput = ({ prompt }: SelectionAction) =>
  prompt?.includes('{{INPUT_CONTENT}}') ?? false;

const REFERENCE =
  /\{\{(?:(?<slot>SELECTED_CONTENT|CONTENT|INPUT_CONTENT)|TOOL:(?<bare>[^}]*)|(?<text>[^{}]*?)\|tool:id="(?<id>[^"]*)")\}\}/g;

/** Each stand-in is filled once, and what is filled in is never read as one. */
export function fillPrompt(template = '', selected: string, typed = '') {
  const fillings = new Map([
    ['SELECTED_CONTENT', selected.replace(/^/gm, '> ')],
    ['CONTENT', selected],
    ['INPUT_CONTENT', typed],
  ]);
  const [labelled, bare]: string[][] = [[], []];
  const prompt = template.replace(REFERENCE, (found, ...match) => {
    const { slot, text, id, bare: tool } = match.at(-1) as Record<string, string | undefined>;
    if (slot) {
      const filling = fillings.get(slot) ?? found;
      fillings.delete(slot);
      return filling;
    }
    if (tool !== undefined) bare.push(tool);
    if (id !== undefined) labelled.push(id);
    return text ?? '';
  });
  return { prompt, toolIds: [...labelled, ...bare] };
}
