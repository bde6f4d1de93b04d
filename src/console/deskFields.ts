import { textKey } from '#base/textKey.ts';
import type { DeskField } from '#console/DeskForm.svelte';
import type { EducationClassOption } from '#console/schoolChoice.ts';

const NO_CLASS = {
  none: textKey('No class assigned'),
  all: textKey('School scope'),
  choose: textKey('Choose a class'),
};

/**
 * A choice among the school's classes. Without one it is about nobody's class, or about the whole school; whoever
 * may do it in some classes alone has to choose.
 */
export const classField = (
  classes: EducationClassOption[],
  name: string,
  empty: keyof typeof NO_CLASS,
): DeskField => ({
  name,
  label: textKey('Class'),
  required: empty === 'choose',
  options: [
    { value: '', label: NO_CLASS[empty] },
    ...classes.map(({ id, label }) => ({ value: id, label })),
  ],
});

/** The fields as they are sent: trimmed, and without those that were left empty. */
export const filled = (fields: Record<string, string>): Record<string, string> =>
  Object.fromEntries(
    Object.entries(fields)
      .map(([name, value]) => [name, value.trim()])
      .filter(([, value]) => value),
  );

export const toggleListValue = <T>(list: T[], value: T): T[] =>
  list.includes(value) ? list.filter((other) => other !== value) : [...list, value];
