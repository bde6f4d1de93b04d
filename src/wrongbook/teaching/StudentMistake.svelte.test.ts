/*
 * Renders one mistake with two notes, opens one for editing, swaps the item underneath and then
 * saves, to follow a note's text between the item, the drafts and the service.
 */
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-svelte';
import { updateWrongbookItemFeedback } from '#api/corrections.ts';
import { switchLocale } from '#locales/i18n.ts';
import StudentMistake from '#wrongbook/teaching/StudentMistake.svelte';
import { TeachingWrongbook } from '#wrongbook/teaching/teachingWrongbook.svelte.ts';

vi.mock('#api/corrections.ts', { spy: true });

test('a note that was opened and left alone is as new as elsewhere; a colleague’s is only read', async () => {
  await switchLocale('en-US');
  const itemWith = (content: string) => ({
    id: 'm1',
    data: { question: '1 + 1' },
    meta: {
      teacher_feedback: [
        { id: 'n1', content },
        { id: 'n2', content: 'Well done', teacher_id: 'colleague' },
      ],
    },
  });
  const teaching = new TeachingWrongbook();
  const props = { index: 0, teaching, onDelete() {} };
  const screen = await render(StudentMistake, { ...props, item: itemWith('Old') });
  // A locator must match a single element to be clicked, so this also shows that the colleague's
  // note has no Edit button.
  await screen.getByRole('button', { name: 'Edit' }).click();
  const field = screen.getByRole('textbox', { name: 'Teacher feedback' });
  await expect.element(field).toHaveValue('Old');
  expect(teaching.drafts).toEqual({});

  // With no draft for n1 the field follows the item: Old becomes New.
  await screen.rerender({ item: itemWith('New') });
  await expect.element(field).toHaveValue('New');
  await field.fill('New, and more');
  // An answer without feedback still counts as saved, so the editing ends and the field goes away.
  vi.mocked(updateWrongbookItemFeedback).mockResolvedValue({});
  await screen.getByRole('button', { name: 'Save' }).click();
  expect(updateWrongbookItemFeedback).toHaveBeenCalledExactlyOnceWith('m1', 'n1', 'New, and more');
  await expect.element(field).not.toBeInTheDocument();
});
