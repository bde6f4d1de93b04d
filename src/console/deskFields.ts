import { textKey } from '#base/textKey.ts';
import type { DeskField } from '#console/DeskForm.svelte';
import type { EducationDesk } from '#console/educationDesk.svelte.ts';

const CHOICES = {
  none: textKey('No class assigned'),
  all: textKey('School scope'),
};

/** The classes of the school, and what it means to choose none of them. */
export const classField = (
  { classes }: EducationDesk,
  name: string,
  empty: keyof typeof CHOICES,
): DeskField => ({
  name,
  label: textKey('Class'),
  options: [
    { value: '', label: CHOICES[empty] },
    ...classes.map(({ id, label }) => ({ value: id, label })),
  ],
});

/** Without the fields that were left empty. */
export const filled = <T extends Record<string, unknown>>(fields: T): Partial<T> =>
  Object.fromEntries(
    Object.entries(fields)
      .map(([name, value]) => [name, typeof value === 'string' ? value.trim() : value])
      .filter(([, value]) => value !== '' && value !== undefined),
  ) as Partial<T>;
