import type { Wrongbook, WrongbookForm } from '#api/wrongbook.ts';
import { wrongbookDisplayDescription, wrongbookDisplayName } from '#api/wrongbook.ts';
import type { Language } from '#wrongbook/record/values.ts';

/** Name and description as the person reads them: those of a default wrongbook follow the language. */
export const shownForm = (wrongbook: Wrongbook | undefined, { t }: Language) => ({
  name: wrongbookDisplayName(wrongbook?.name, t, wrongbook),
  description: wrongbookDisplayDescription(wrongbook?.description, t, wrongbook),
});

/** What the person has changed. The rest is not sent, so that it goes on following the language. */
export function changedForm(
  form: { name: string; description: string },
  before: { name: string; description: string },
): WrongbookForm {
  const [name, description] = [form.name.trim(), form.description.trim()];
  return {
    ...(name !== before.name && { name }),
    ...(description !== before.description && { description }),
  };
}
